import type { AttachmentItem } from '@/api/records/common'

/** 1 flash note, 2 question, 3 work order. */
export type WorkType = 1 | 2 | 3

/** What the form of a new work order begins with. */
export interface NewWorkOrder {
  type: WorkType
  title: string
  /** HTML. */
  description?: string
  attachment?: AttachmentItem[]
  /** By their user ids. */
  principal: string[]
  carbon?: string[]
  /** The only possible principal belongs to another company: the organisation does not know the name. */
  outsider?: string
  /** The principals can't be changed. */
  fixed?: boolean
  /** The text of the input that it was made of. That leaves the input once the work is saved. */
  written?: string
}

/** Plain text as a description, a paragraph for each line. */
export function asHtml(text: string) {
  const paragraph = document.createElement('p')
  const lines = text.split('\n').map(line => {
    paragraph.textContent = line
    return paragraph.outerHTML
  })
  return text && lines.join('')
}
