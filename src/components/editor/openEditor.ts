import { openForAnswer } from '@/app/navigation/pageStack'

interface Options {
  /** Offers templates; the record limits which. */
  templateParams?: object
  /** Keeps empty paragraphs too. */
  keepEmptyParagraphs?: boolean
  /** How a field opens it, to get the text also after a reload. */
  open?: typeof openForAnswer<string>
}

/** Opens the editor with a text. Yields the written HTML, or nothing when the user left without saving. */
export function openEditor(
  html: string | null | undefined,
  { templateParams, keepEmptyParagraphs, open = openForAnswer }: Options = {},
) {
  return open('/common_packages/editor/index', {
    text: { html },
    ...(templateParams && { templateShow: '1', templateParams }),
    ...(keepEmptyParagraphs && { isCheckPTag: '0' }),
  })
}

/** The same, with the editor for reports: tables, quotes, code, media, templates. */
export function openReportEditor(
  html: string | null | undefined,
  { open = openForAnswer }: Pick<Options, 'open'> = {},
) {
  return open('/common_packages/newEditor/index', { text: { html } })
}
