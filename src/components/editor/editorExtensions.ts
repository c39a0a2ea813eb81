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
      /** Moves list entries a level, other paragraphs by two letters. */
      indent: (step: 1 | -1) => ReturnType
      /** Takes colours and other looks from letters and their paragraphs. */
      clearFormats: () => ReturnType
    }
  }
}

const paragraphs = ['paragraph', 'heading']
const otherBlocks = [
  ...['blockquote', 'bulletList', 'orderedList', 'listItem', 'codeBlock', 'horizontalRule', 'section'],
  ...['table', 'tableRow', 'tableCell', 'tableHeader', 'image', 'inlineImage', 'video', 'audio'],
]
const deepest = 8
const steps = ({ style }: HTMLElement) =>
  /^\d+(\.\d+)?em$/.test(style.paddingLeft) ? Math.round(parseFloat(style.paddingLeft) / 2) : 0

/** These looks become marks of the letters. */
const ofMarks = ['font-weight', 'font-style', 'text-decoration', 'text-decoration-line']

/** The looks of an element that no format of its own keeps. They come back as they were. */
const look = (...formats: string[]): Attribute => ({
  default: null,
  parseHTML(element) {
    const { style } = element.cloneNode() as HTMLElement
    for (const name of [...ofMarks, ...formats]) style.removeProperty(name)
    if (formats.includes('text-align') && steps(element)) style.removeProperty('padding-left')
    return style.cssText || null
  },
  renderHTML: attributes => (attributes.look ? { style: attributes.look } : {}),
})

const Formats = Extension.create({
  name: 'formats',
  addGlobalAttributes: () => [
    { types: paragraphs, attributes: { look: look('text-align') } },
    { types: otherBlocks, attributes: { look: look() } },
    {
      types: ['textStyle'],
      attributes: { look: look('color', 'background-color', 'font-family', 'font-size', 'line-height') },
    },
    {
      types: paragraphs,
      attributes: {
        indent: {
          default: 0,
          parseHTML: steps,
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

/** A part of the text that has looks of its own, or is a list of terms or a picture with its title. */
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

/** Among words a picture stays in their line. */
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

/** What the editor holds, without the empty line that it puts behind a last table or quote. */
export function htmlOfEditor(editor: Editor) {
  const html = editor.getHTML()
  // Phones of 2022 know no look-behind, and would not load the editor.
  return html.endsWith('</p><p></p>') ? html : html.replace(/<p><\/p>$/, '')
}

/** All that the app's texts can hold, the same in each editor. */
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
