import type { CommentItem } from './comments'
import type { AttachmentItem } from './common'

/** Three ids: department, the same department again, recipient. */
export type Receiver = string[]

interface ReportText {
  id: string
  title: string
  /** A code of the dictionary "work_type". */
  type: string
  typeName: string
  /** HTML. */
  content: string
  /** JSON text of a list of `FormContentEntry`. */
  formContent: string
  /** 1: text. Chat cards open reports with other values on a web page. */
  ctype: string
  reporterName: string
  /** When the report was submitted, or the draft was last saved. */
  createTime: string
}

export interface WorkReport extends ReportText {
  /** `userId` of the author. */
  createId: string
  /** `recipient` and `carbon` are empty unless the report is a draft. */
  recipient: Receiver[]
  carbon: Receiver[]
  voucher: AttachmentItem[]
  nickName: string
  avatar: string
  postName: string
  companyName: string
  commentInfo: CommentItem[]
}

/** A report in a list. `recipient` and `carbon` are names. */
export interface ReportSummary extends ReportText {
  recipient: string
  carbon: string
  /** Including replies. */
  commentNumber: number
  /** Number of readers, without the author. */
  browseNumber: number
}

export interface WorkReportForm extends Pick<
  WorkReport,
  'id' | 'title' | 'type' | 'recipient' | 'carbon' | 'content' | 'voucher' | 'formContent' | 'ctype'
> {
  typeLabel: string
  /** `userId` of the author. */
  reporterName: string
  mannerType: string
  operationType: string
  /** 1 saves a draft, 2 submits the report. */
  operation: 1 | 2
}

export interface ReportQuery {
  /** Empty for all types. */
  type: string
  /** Ids of authors, or empty for all. */
  selUser: string[]
  typeClass: 1
  /** 1 submitted reports, 2 the user's drafts. */
  operation: 1 | 2
  startTime?: string
  endTime?: string
}

/** Default values for a new report. `recipient` and `carbon` are JSON text. */
export interface ReportDefaults {
  recipient?: string
  carbon?: string
  title?: string
  type?: string
}

export interface QuestionFormDetail {
  questionFormDetailId: string
  questionTitle: string
  /** 1 single choice, 2 multiple choice, 3 number, 4 text, 5 date. */
  questionType: 1 | 2 | 3 | 4 | 5
  isRequired: 0 | 1
  /** JSON text of the options: `{ inputValue }[]`. */
  value: string
  /** The answer, as JSON text. From `getFormBody`, plain text. */
  result?: string
}

/** Questions for people with certain job titles, which they answer in a report. */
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

export type Answer = Pick<QuestionFormDetail, 'questionTitle' | 'result'>

/** Answers to a question form, in a report's `formContent`. */
export interface FormContentEntry {
  resultDetailList: Answer[]
}
