import type { CommentItem } from './comments'

export interface WorkReport {
  id: string
  title: string
  /** A code of the dictionary "work_type". */
  type: string
  typeName: string
  /** Ids of department, department and person for each receiver. */
  recipient: string[][]
  carbon: string[][]
  /** HTML. */
  content: string
  /** 1 opens in the app, anything else on the web. */
  ctype: string
  /** JSON text of the attached files. */
  voucher: string
  /** JSON text of the question forms filled in with the report. */
  formContent: string
  reporterName: string
  nickName: string
  avatar: string
  postName: string
  companyName: string
  createTime: string
  commentNumber: number
  browseNumber: number
  commentInfo: CommentItem[]
}

/** What a new report starts with. The receivers are JSON text. */
export interface ReportDefaults {
  recipient?: string
  carbon?: string
  title?: string
  type?: string
}

export interface QuestionFormDetail {
  questionFormDetailId: string
  questionTitle: string
  /** 1 one choice, 2 several choices, 3 number, 4 text, 5 date. */
  questionType: 1 | 2 | 3 | 4 | 5
  isRequired: 0 | 1
  /** JSON text of the options, each `{ inputValue }`. */
  value: string
  /** The answer as JSON text. */
  result?: string
}

/** Questions that the people of a post answer regularly. */
export interface QuestionForm {
  questionFormId: string
  title: string
  questionFormDetailList: QuestionFormDetail[]
}

export interface QuestionFormResult {
  title: string
  questionFormId: string
  questionFormResultDetailList: QuestionFormDetail[]
}
