import { Extension, Mark, mergeAttributes, Node, type Attribute, type Editor } from '@tiptap/core'
import Image from '@tiptap/extension-image'
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import TextAlign from '@tiptap/extension-text-align'
import { TextStyle, TextStyleKit } from '@tiptap/extension-text-style'
import StarterKit from '@tiptap/starter-kit'
import { inlineTags, sectionTags } from './allowedFormats'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    formats: {
      /** Changes the level of list items, or indents paragraphs by two characters. */
      indent: (step: 1 | -1) => ReturnType
      /** Removes all formats from the selected text, and colours and other styles from its paragraphs. */
      clearFormats: () => ReturnType
    }
  }
}

const paragraphs = ['paragraph', 'heading']
const otherBlocks = [
  ...['blockquote', 'bulletList', 'orderedList', 'listItem', 'codeBlock', 'horizontalRule', 'section'],
  ...['table', 'tableRow', 'tableCell', 'tableHeader', 'image', 'inlineImage', 'video', 'audio'],
]
const maxIndent = 8
const indentOf = ({ style }: HTMLElement) =>
  /^\d+(\.\d+)?em$/.test(style.paddingLeft) ? Math.round(parseFloat(style.paddingLeft) / 2) : 0

/** The editor stores these styles as bold, italic, underlined or struck text. */
const markStyles = ['font-weight', 'font-style', 'text-decoration', 'text-decoration-line']

/** Keeps the styles of an element, except those for which the editor has its own format. */
const keepStyles = (...formats: string[]): Attribute => ({
  default: null,
  parseHTML(element) {
    const { style } = element.cloneNode() as HTMLElement
    for (const name of [...markStyles, ...formats]) style.removeProperty(name)
    if (formats.includes('text-align') && indentOf(element)) style.removeProperty('padding-left')
    return style.cssText || null
  },
  renderHTML: attributes => (attributes.look ? { style: attributes.look } : {}),
})

const Formats = Extension.create({
  name: 'formats',
  addGlobalAttributes: () => [
    { types: paragraphs, attributes: { look: keepStyles('text-align') } },
    { types: otherBlocks, attributes: { look: keepStyles() } },
    {
      types: ['textStyle'],
      attributes: {
        look: keepStyles('color', 'background-color', 'font-family', 'font-size', 'line-height'),
      },
    },
    {
      types: paragraphs,
      attributes: {
        indent: {
          default: 0,
          parseHTML: indentOf,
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
        const currentIndent = Number(editor.getAttributes(type).indent) || 0
        return commands.updateAttributes(type, {
          indent: Math.min(Math.max(currentIndent + step, 0), maxIndent),
        })
      },
    clearFormats:
      () =>
      ({ commands, tr }) => {
        tr.doc.nodesBetween(tr.selection.from, tr.selection.to, (node, position) => {
          if (node.isTextblock && node.attrs.look) tr.setNodeAttribute(position, 'look', null)
        })
        return commands.unsetAllMarks()
      },
  }),
})

const inline = inlineTags.map(tag =>
  Mark.create({
    name: tag,
    parseHTML: () => [{ tag }],
    renderHTML: ({ HTMLAttributes }) => [tag, HTMLAttributes, 0],
  }),
)

/** A block with styles of its own, a list of terms, or a picture with its caption. */
const Section = Node.create({
  name: 'section',
  group: 'block',
  content: 'block+',
  addAttributes: () => ({
    tag: { default: 'div', parseHTML: element => element.tagName.toLowerCase(), renderHTML: () => ({}) },
  }),
  parseHTML: () => [{ tag: 'div[style]' }, ...sectionTags.map(tag => ({ tag }))],
  renderHTML: ({ node, HTMLAttributes }) => [String(node.attrs.tag), HTMLAttributes, 0],
})

const Picture = Image.configure({
  allowBase64: true,
  resize: { enabled: true, alwaysPreserveAspectRatio: true },
})

/** Pictures inside a paragraph stay in their line. */
const InlinePicture = Picture.extend({
  name: 'inlineImage',
  priority: 1001,
  parseHTML: () => [{ tag: 'img[src]', context: 'paragraph/|heading/' }],
  addInputRules: () => [],
}).configure({ inline: true })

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

/** Returns the text without the empty line that the editor adds after a table or quote at the end. */
export function htmlOfEditor(editor: Editor) {
  const html = editor.getHTML()
  // No lookbehind: phones of 2022 don't support it and wouldn't load the editor.
  return html.endsWith('</p><p></p>') ? html : html.replace(/<p><\/p>$/, '')
}

/** All formats that texts can have. Both editors use them. */
export const editorExtensions = [
  StarterKit.configure({ link: { openOnClick: false, defaultProtocol: 'https' } }),
  TextStyleKit.configure({ textStyle: false }),
  TextStyle.extend({
    parseHTML() {
      return [...(this.parent?.() ?? []), { tag: 'font' }]
    },
  }),
  Formats,
  TextAlign.configure({ types: paragraphs }),
  ...inline,
  Section,
  Table.extend({
    renderHTML: ({ HTMLAttributes }) => ['table', HTMLAttributes, ['tbody', 0]],
  }),
  TableRow,
  TableHeader,
  TableCell,
  Picture,
  InlinePicture,
  player('video'),
  player('audio'),
]
