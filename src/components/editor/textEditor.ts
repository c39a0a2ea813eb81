import type { Editor } from '@tiptap/core'
import { Placeholder, Selection as ShownSelection } from '@tiptap/extensions'
import { Selection } from '@tiptap/pm/state'
import { useEditor } from '@tiptap/vue-3'
import { usePageState, useOpener } from '@/app/navigation/pageState'
import { useAnswer } from '@/app/navigation/pageStack'
import { ask } from '@/components/dialogs/ask'
import { useStoredDraft } from '@/components/storedDraft'
import { useConfirmLeave } from '@/components/confirmLeave'
import { sanitizeHtml } from './sanitizeHtml'
import { editorExtensions } from './editorExtensions'
import type { MediaKind } from './chooseMediaAddresses'
import './textEditor.css'

/**
 * Puts media in place of what is selected, or behind it. The cursor then stands behind them: what is typed
 * next must not replace them.
 */
export function insertMedia(
  editor: Editor,
  type: MediaKind | 'inlineImage',
  addresses: string[],
  { replace = false } = {},
) {
  const { from, to } = editor.state.selection
  const media = addresses.map(src => ({ type, attrs: { src } }))
  editor.commands.insertContentAt({ from: replace ? from : to, to }, media)
  editor.commands.command(({ tr }) => {
    const next = Selection.findFrom(tr.selection.$to, 1, true)
    if (next) tr.setSelection(next)
    return true
  })
}

/** What an editor begins with. A record: texts by themselves stand in the page's address. */
export interface InitialText {
  html?: string | null
}

interface Writing {
  html: string
  changed: boolean
}

/**
 * For a page that writes a text for its opener: the editor with that text, and the way back with the written
 * one.
 */
export function useTextEditor(text?: InitialText, { onFocus = () => {} } = {}) {
  const given = text?.html ?? ''
  const { restored, persist } = usePageState<Writing>('text')
  const name = JSON.stringify(['text', given, useOpener()])
  const { restored: stored } = useStoredDraft<Writing>(name, () => (writing.changed ? writing : undefined))
  let writing: Writing = restored ?? stored ?? { html: given, changed: false }
  persist(writing)
  useConfirmLeave(() => writing.changed)

  const editor = useEditor({
    content: sanitizeHtml(writing.html),
    editorProps: {
      attributes: { class: 'rich-text', 'aria-label': '正文' },
      transformPastedHTML: cleanPastedHtml,
    },
    extensions: [...editorExtensions, Placeholder.configure({ placeholder: '请输入...' }), ShownSelection],
    onUpdate({ editor }) {
      writing = { html: editor.getHTML(), changed: true }
      persist(writing)
    },
    onFocus,
  })
  /** Begins anew with a template. */
  async function replaceText(html: string) {
    if (editor.value?.isEmpty || (await ask('模板将覆盖现有内容，是否继续？')))
      editor.value?.commands.setContent(sanitizeHtml(html), { emitUpdate: true })
  }
  return { editor, replaceText, save: useAnswer<string>() }
}

const parse = (html: string) => new DOMParser().parseFromString(html, 'text/html').body

/**
 * What was copied elsewhere takes on the looks of this text: no fonts, and no white letters of a dark page.
 * Pictures come along by their address; inside the text they would make it too long to be stored.
 */
export function cleanPastedHtml(html: string) {
  const page = parse(sanitizeHtml(html))
  if (html.includes('data-pm-slice')) return page.innerHTML
  for (const { style } of page.querySelectorAll<HTMLElement>('[style]'))
    for (const name of Array.from(style))
      if (!/^(font-(weight|style)|text-(align|decoration.*))$/.test(name)) style.removeProperty(name)
  for (const picture of page.querySelectorAll('img:not([src^=http])')) picture.remove()
  return page.innerHTML
}

const media = 'img, video, audio'

/** The same text, but the empty one when it shows nothing: blanks alone are no content. */
export function emptyIfBlank(html: string) {
  const page = parse(html)
  return page.textContent?.trim() || page.querySelector(`${media}, table, hr`) ? html : ''
}

/**
 * The text as it is kept: without empty paragraphs, and the empty text when neither words nor media are
 * left.
 */
export function withoutEmptyParagraphs(html: string) {
  const page = parse(html)
  if (!page.textContent?.trim() && !page.querySelector(media)) return ''
  for (const paragraph of page.querySelectorAll(':scope > p, blockquote > p'))
    if (!paragraph.textContent?.trim() && !paragraph.querySelector(media)) paragraph.remove()
  return page.innerHTML
}
