export interface WorkReport {
  id: string
  title: string
  content: string
  type: number
  /** 1 opens in the app, anything else on the web. */
  ctype?: number
}

/** Questions that the people of a post answer regularly. */
export interface QuestionForm {
  questionFormId: string
  questionFormDetailList: Record<string, unknown>[]
}

export interface FormResult {
  questionFormResultDetailList: Record<string, unknown>[]
}
