import { openForAnswer } from '@/app/pageStack'

interface Options {
  /** Offers templates; the record limits which. */
  templateParams?: object
  /** Keeps empty paragraphs too. */
  whole?: boolean
  /** How a field opens it, to get the text also after a reload. */
  open?: typeof openForAnswer<string>
}

/** Opens the editor with a text. Yields the written HTML, or nothing when the user left without saving. */
export function writeText(
  html: string | null | undefined,
  { templateParams, whole, open = openForAnswer }: Options = {},
) {
  return open('/common_packages/editor/index', {
    text: { html },
    ...(templateParams && { templateShow: '1', templateParams }),
    ...(whole && { isCheckPTag: '0' }),
  })
}

/** The same, with the editor for reports: tables, quotes, code, media, templates. */
export function writeHtml(
  html: string | null | undefined,
  { open = openForAnswer }: Pick<Options, 'open'> = {},
) {
  return open('/common_packages/newEditor/index', { text: { html } })
}
