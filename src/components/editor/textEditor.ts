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
 * Inserts media after the selection, or replaces selected media. The cursor is then placed behind the media, so that
 * typing doesn't replace them.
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

/** The initial text. An object, since page props that are plain texts become part of the page's address. */
export interface InitialText {
  html?: string | null
}

interface Draft {
  html: string
  changed: boolean
}

/** Creates the editor of a page that was opened to write a text. `save` returns the text to the opener. */
export function useTextEditor(text?: InitialText, { onFocus = () => {} } = {}) {
  const initialHtml = text?.html ?? ''
  const { restored, persist } = usePageState<Draft>('text')
  const { restored: storedName, persist: persistName } = usePageState<string>('draft name')
  // After a reload of the app, the page that has opened the editor is unknown.
  const name = storedName ?? JSON.stringify(['text', initialHtml, useOpener()])
  persistName(name)
  const { restored: storedDraft } = useStoredDraft<Draft>(name, () => (draft.changed ? draft : undefined))
  let draft: Draft = restored ?? storedDraft ?? { html: initialHtml, changed: false }
  persist(draft)
  useConfirmLeave(() => draft.changed && draft)

  const editor = useEditor({
    content: sanitizeHtml(draft.html),
    editorProps: {
      attributes: { class: 'rich-text', 'aria-label': '正文' },
      transformPastedHTML: cleanPastedHtml,
    },
    extensions: [...editorExtensions, Placeholder.configure({ placeholder: '请输入...' }), ShownSelection],
    onUpdate({ editor }) {
      draft = { html: editor.getHTML(), changed: true }
      persist(draft)
    },
    onFocus,
  })
  async function replaceText(html: string) {
    if (editor.value?.isEmpty || (await ask('模板将覆盖现有内容，是否继续？')))
      editor.value?.commands.setContent(sanitizeHtml(html), { emitUpdate: true })
  }
  return { editor, replaceText, save: useAnswer<string>() }
}

const parse = (html: string) => new DOMParser().parseFromString(html, 'text/html').body

/**
 * Removes fonts, colours and sizes from text that was copied elsewhere, such as white text of a dark page. Pictures
 * are only kept if they have a URL: embedded ones would make the text too long to be saved.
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

/** Returns an empty text if the HTML shows nothing but white space. */
export function emptyIfBlank(html: string) {
  const page = parse(html)
  return page.textContent?.trim() || page.querySelector(`${media}, table, hr`) ? html : ''
}

/** Returns the text without empty paragraphs, or an empty text if there are neither words nor media. */
export function withoutEmptyParagraphs(html: string) {
  const page = parse(html)
  if (!page.textContent?.trim() && !page.querySelector(media)) return ''
  for (const paragraph of page.querySelectorAll(':scope > p, blockquote > p'))
    if (!paragraph.textContent?.trim() && !paragraph.querySelector(media)) paragraph.remove()
  return page.innerHTML
}
