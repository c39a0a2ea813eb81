import DOMPurify from 'dompurify'

const tags =
  'a abbr audio b blockquote br caption code col colgroup dd del div dl dt em figcaption figure font h1 h2 h3 h4 h5 h6 hr i img ins kbd li mark ol p pre q s small source span strike strong sub sup table tbody td tfoot th thead tr tt u ul video'
const attributes =
  'align alt bgcolor border cellpadding cellspacing color colspan controls height href poster rowspan size span src start style title type valign width'

/** Looks that stay inside the text. Nothing here moves an element out of its place or loads a file. */
const looks =
  /^(color|background-color|font(-.+)?|text-(align|decoration.*|indent)|line-height|letter-spacing|vertical-align|white-space|(max-|min-)?(width|height)|(margin|padding|border)(-.+)?|list-style-type|box-sizing)$/

const purify = DOMPurify(window)

purify.addHook('afterSanitizeAttributes', node => {
  if (!(node instanceof HTMLElement)) return
  for (const name of Array.from(node.style))
    if (!looks.test(name) || /url\(|expression|^-|\s-\d/i.test(node.style.getPropertyValue(name)))
      node.style.removeProperty(name)
  // What the browser did not understand goes too.
  if (node.style.cssText) node.setAttribute('style', node.style.cssText)
  else node.removeAttribute('style')
  if (node.tagName === 'A') {
    node.setAttribute('target', '_blank')
    node.setAttribute('rel', 'noopener noreferrer')
  }
  if (node.tagName === 'VIDEO' || node.tagName === 'AUDIO') node.setAttribute('controls', '')
})

// A class of the app would bring its looks; the one that names a programming language is harmless.
purify.addHook('uponSanitizeAttribute', (_node, attribute) => {
  if (attribute.attrName === 'class') attribute.forceKeepAttr = /^language-[\w-]+$/.test(attribute.attrValue)
})

const settings = {
  ALLOWED_TAGS: tags.split(' '),
  ALLOWED_ATTR: attributes.split(' '),
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
}

/** HTML written by others, with what can do harm taken out. */
export const cleanHtml = (html: string) => purify.sanitize(html, settings)

/** The same, ready to be put on the page. */
export const cleanFragment = (html: string) =>
  purify.sanitize(html, { ...settings, RETURN_DOM_FRAGMENT: true })
