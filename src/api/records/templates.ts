/** A text to start an article or a report with. */
export interface TextTemplate {
  id: string
}
