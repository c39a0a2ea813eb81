import type { CommentItem } from './comments'
import type { AttachmentItem } from './common'

/** A receiver: the ids of the department, of the department again, and of the person. */
export type Receiver = string[]

interface ReportText {
  id: string
  title: string
  /** A code of the dictionary "work_type". */
  type: string
  typeName: string
  /** HTML. */
  content: string
  /** JSON text of the question forms filled in with the report. */
  formContent: string
  /** 1 opens in the app, anything else on the web. */
  ctype: string
  reporterName: string
  /** When it was submitted, or a draft last saved. */
  createTime: string
}

export interface WorkReport extends ReportText {
  /** The writer's `userId`. */
  createId: string
  /** Who was chosen: of drafts alone. */
  recipient: Receiver[]
  carbon: Receiver[]
  voucher: AttachmentItem[]
  nickName: string
  avatar: string
  postName: string
  companyName: string
  commentInfo: CommentItem[]
}

/** A report in a list. The receivers are names. */
export interface ReportSummary extends ReportText {
  recipient: string
  carbon: string
  /** Replies count too. */
  commentNumber: number
  /** How many people have opened it, without its writer. */
  browseNumber: number
}

/** A report as it is saved. */
export interface WorkReportForm extends Pick<
  WorkReport,
  'id' | 'title' | 'type' | 'recipient' | 'carbon' | 'content' | 'voucher' | 'formContent' | 'ctype'
> {
  typeLabel: string
  /** The writer's id. */
  reporterName: string
  mannerType: string
  operationType: string
  /** 1 keeps a draft, 2 submits. */
  operation: 1 | 2
}

/** Which reports a list shows. */
export interface ReportQuery {
  /** Empty for all. */
  type: string
  /** Ids of writers; empty for all. */
  selUser: string[]
  typeClass: 1
  /** 1 reports, 2 the user's drafts. */
  operation: 1 | 2
  startTime?: string
  endTime?: string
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

/** An answer in a table. */
export type Answer = Pick<QuestionFormDetail, 'questionTitle' | 'result'>

/** The answers to one form in a report's `formContent`. */
export interface FormContentEntry {
  resultDetailList: Answer[]
}
