import type { AttachmentItem } from '@/api/records/common'

/** 1: quick note, 2: question, 3: work order. */
export type WorkType = 1 | 2 | 3

/** Initial values of the form. */
export interface NewWorkOrder {
  type: WorkType
  title: string
  /** HTML. */
  description?: string
  attachment?: AttachmentItem[]
  /** User ids. */
  principal: string[]
  carbon?: string[]
  /** Name of the only possible assignee, if that person belongs to another company. */
  outsider?: string
  /** Whether the assignees can't be changed. */
  fixed?: boolean
  /** Text from the chat input, which is cleared after saving. */
  written?: string
}

/** Converts plain text to HTML, with a paragraph for each line. */
export function textToHtml(text: string) {
  const paragraph = document.createElement('p')
  const lines = text.split('\n').map(line => {
    paragraph.textContent = line
    return paragraph.outerHTML
  })
  return text && lines.join('')
}
