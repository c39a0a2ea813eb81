import { openForAnswer } from '@/app/navigation/pageStack'

interface Options {
  /** Offers templates, filtered by this object. */
  templateParams?: object
  keepEmptyParagraphs?: boolean
  /** Opens the page. Inputs pass the function of `usePageAnswer`, which gets the text even after a reload. */
  open?: typeof openForAnswer<string>
}

/** Opens the editor with a text. Returns the new HTML, or `undefined` if the user leaves without saving. */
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

/** Like `openEditor`, but with tables, quotes, code, media and templates, as for reports. */
export function openReportEditor(
  html: string | null | undefined,
  { open = openForAnswer }: Pick<Options, 'open'> = {},
) {
  return open('/common_packages/newEditor/index', { text: { html } })
}
