/** Formats that are allowed in texts, both where they are shown and in the editors. */
export const inlineTags = ['sub', 'sup', 'small', 'mark', 'kbd', 'ins', 'q']
export const sectionTags = ['figure', 'figcaption', 'dl', 'dt', 'dd']

export const allowedTags = [
  ...inlineTags,
  ...sectionTags,
  ...'a audio b blockquote br code del div em font h1 h2 h3 h4 h5 h6 hr i img li ol p pre s source'.split(
    ' ',
  ),
  ...'span strike strong table tbody td tfoot th thead tr u ul video'.split(' '),
]
export const allowedAttributes =
  'alt colspan controls height href poster rowspan src start style title width'.split(' ')

/** Styles that can't move an element out of the text or load a file. */
export const allowedStyles =
  /^(color|background-color|font(-.+)?|text-(align|decoration.*|indent)|line-height|letter-spacing|vertical-align|white-space|(max-|min-)?(width|height)|(margin|padding|border)(-.+)?|list-style-type|box-sizing)$/

/** CSS properties that replace outdated HTML attributes. */
export const stylesOfAttributes: Record<string, string> = {
  align: 'text-align',
  valign: 'vertical-align',
  bgcolor: 'background-color',
  color: 'color',
  face: 'font-family',
}
