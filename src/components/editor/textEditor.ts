import { Extension, mergeAttributes, Node, type Editor } from '@tiptap/core'
import Image from '@tiptap/extension-image'
import { TableKit } from '@tiptap/extension-table'
import TextAlign from '@tiptap/extension-text-align'
import { TextStyleKit } from '@tiptap/extension-text-style'
import { Placeholder, Selection as ShownSelection } from '@tiptap/extensions'
import { Selection } from '@tiptap/pm/state'
import StarterKit from '@tiptap/starter-kit'
import { useEditor } from '@tiptap/vue-3'
import { goBack, onBack, useAnswer } from '@/app/pageStack'
import { useRootStore } from '@/stores/root'
import { cleanHtml } from './cleanHtml'
import type { MediaKind } from './mediaSource'
import './textEditor.css'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    indent: {
      /** Moves list entries a level, other paragraphs by two letters. */
      indent: (step: 1 | -1) => ReturnType
    }
  }
}

const blocks = ['paragraph', 'heading']
const deepest = 8

const Indent = Extension.create({
  name: 'indent',
  addGlobalAttributes: () => [
    {
      types: blocks,
      attributes: {
        indent: {
          default: 0,
          parseHTML: element => Math.round(parseFloat(element.style.paddingLeft) / 2) || 0,
          renderHTML: ({ indent }) => (indent ? { style: `padding-left: ${indent * 2}em` } : {}),
        },
      },
    },
  ],
  addCommands: () => ({
    indent:
      step =>
      ({ editor, commands }) => {
        if (editor.isActive('listItem'))
          return step > 0 ? commands.sinkListItem('listItem') : commands.liftListItem('listItem')
        const type = editor.isActive('heading') ? 'heading' : 'paragraph'
        const now = Number(editor.getAttributes(type).indent) || 0
        return commands.updateAttributes(type, { indent: Math.min(Math.max(now + step, 0), deepest) })
      },
  }),
})

const player = (tag: 'video' | 'audio') =>
  Node.create({
    name: tag,
    group: 'block',
    atom: true,
    draggable: true,
    addAttributes: () => ({
      src: { parseHTML: element => element.getAttribute('src') ?? element.querySelector('source')?.src },
      poster: {},
    }),
    parseHTML: () => [{ tag }],
    renderHTML: ({ HTMLAttributes }) => [tag, mergeAttributes(HTMLAttributes, { controls: '' })],
  })

/**
 * Puts media in place of what is selected, or behind it. The cursor then stands behind them: what is typed
 * next must not replace them.
 */
export function insertMedia(editor: Editor, type: MediaKind, addresses: string[], { replace = false } = {}) {
  const { from, to } = editor.state.selection
  const media = addresses.map(src => ({ type, attrs: { src } }))
  editor.commands.insertContentAt({ from: replace ? from : to, to }, media)
  editor.commands.command(({ tr }) => {
    const next = Selection.findFrom(tr.selection.$to, 1, true)
    if (next) tr.setSelection(next)
    return true
  })
}

async function leave() {
  const { ask } = await import('@/components/dialogs/ask')
  if (await ask('离开后，修改的内容不会保留', { yes: '离开', no: '继续编辑' })) await goBack()
}

/**
 * For a page that writes a text for its opener: the editor with that text, and the way back with the written
 * one. It holds what the app's texts can hold: formats, lists, tables, pictures, films, sound.
 */
export function useWriting({ onFocus = () => {} } = {}) {
  let changed = false
  onBack(() => {
    if (changed) void leave()
    return changed
  })

  const editor = useEditor({
    content: cleanHtml(useRootStore().editorContent),
    editorProps: {
      attributes: { class: 'rich-text', 'aria-label': '正文' },
      transformPastedHTML: pastedHtml,
    },
    extensions: [
      StarterKit.configure({ link: { openOnClick: false } }),
      TextStyleKit,
      TextAlign.configure({ types: blocks }),
      Indent,
      TableKit,
      Image.configure({ allowBase64: true, resize: { enabled: true, alwaysPreserveAspectRatio: true } }),
      player('video'),
      player('audio'),
      Placeholder.configure({ placeholder: '请输入...' }),
      ShownSelection,
    ],
    onUpdate: () => (changed = true),
    onFocus,
  })
  const replaceText = (html: string) =>
    editor.value?.commands.setContent(cleanHtml(html), { emitUpdate: true })
  return { editor, replaceText, save: useAnswer<string>() }
}

const parse = (html: string) => new DOMParser().parseFromString(html, 'text/html').body

/**
 * What was copied elsewhere takes on the looks of this text: no fonts, and no white letters of a dark page.
 * Pictures come along by their address; inside the text they would make it too long to be stored.
 */
export function pastedHtml(html: string) {
  const page = parse(cleanHtml(html))
  if (html.includes('data-pm-slice')) return page.innerHTML
  for (const { style } of page.querySelectorAll<HTMLElement>('[style]'))
    for (const name of Array.from(style))
      if (!/^(font-(weight|style)|text-(align|decoration.*))$/.test(name)) style.removeProperty(name)
  for (const picture of page.querySelectorAll('img:not([src^=http])')) picture.remove()
  return page.innerHTML
}

/**
 * The text as it is kept: without empty paragraphs, and the empty text when neither words nor media are
 * left.
 */
export function writtenText(html: string) {
  const page = parse(html)
  const media = 'img, video, audio'
  if (!page.textContent?.trim() && !page.querySelector(media)) return ''
  for (const paragraph of page.querySelectorAll(':scope > p, blockquote > p'))
    if (!paragraph.textContent?.trim() && !paragraph.querySelector(media)) paragraph.remove()
  return page.innerHTML
}
