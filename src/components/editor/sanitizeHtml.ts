import DOMPurify from 'dompurify'
import { isStoredFile } from '@/app/files/fileNames'
import { textOfHtml } from '@/app/formatting/textOfHtml'
import { fileAddress, sessionUrlPrefix } from '@/components/files/attachments'
import { sanitizeStyles, mayLoadUrl } from './sanitizeStyles'
import { stylesOfAttributes, allowedAttributes, allowedStyles, allowedTags } from './allowedFormats'
import { toWebAddress } from './webAddress'

const purify = DOMPurify(window)

purify.addHook('beforeSanitizeAttributes', node => {
  if (!(node instanceof HTMLElement)) return
  for (const [name, look] of Object.entries(stylesOfAttributes)) {
    const value = node.getAttribute(name)
    if (value && !node.style.getPropertyValue(look)) node.style.setProperty(look, value)
  }
})

purify.addHook('afterSanitizeAttributes', node => {
  if (!(node instanceof HTMLElement)) return
  if (node instanceof HTMLStyleElement) node.textContent = sanitizeStyles(node.textContent)
  for (const name of Array.from(node.style)) {
    const value = node.style.getPropertyValue(name)
    if (!allowedStyles.test(name) || mayLoadUrl(value) || /expression|^-|\s-\d/i.test(value))
      node.style.removeProperty(name)
  }
  // What the browser did not understand goes too.
  if (node.style.cssText) node.setAttribute('style', node.style.cssText)
  else node.removeAttribute('style')
  if (node.tagName === 'A') {
    // Typed without "https://", it would lead into the app itself.
    const address = node.getAttribute('href') ?? ''
    if (/^www\./i.test(address)) node.setAttribute('href', toWebAddress(address) ?? '')
    node.setAttribute('target', '_blank')
    node.setAttribute('rel', 'noopener noreferrer')
  }
  // Whoever wrote the text may reach the server under another address.
  for (const name of ['src', 'poster']) {
    const url = node.getAttribute(name)
    if (url && isStoredFile(url)) node.setAttribute(name, fileAddress({ url }))
  }
  if (node.tagName === 'VIDEO' || node.tagName === 'AUDIO') node.setAttribute('controls', '')
})

// A class of the app would bring its looks; the one that names a programming language is harmless.
purify.addHook('uponSanitizeAttribute', (_node, attribute) => {
  if (attribute.attrName === 'class') attribute.forceKeepAttr = /^language-[\w-]+$/.test(attribute.attrValue)
})

const settings = {
  ALLOWED_TAGS: allowedTags,
  ALLOWED_ATTR: allowedAttributes,
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
}

/** So many tags and rules hold up a slow phone for 2 s. */
const mostMarks = 20_000

/** The words alone of a text with more marks than that; nothing for all others. To parse it would take seconds. */
export function plainTextIfTooComplex(html: string) {
  if (html.split(/[<{]/, mostMarks + 1).length <= mostMarks) return
  const words = document.createElement('div')
  words.style.whiteSpace = 'pre-line'
  words.textContent = textOfHtml(html)
  return words
}

/** HTML written by others, with what can do harm taken out. */
export const sanitizeHtml = (html: string) => purify.sanitize(html, settings)

/** The same, ready to be put on the page. */
export const sanitizeToFragment = (html: string) =>
  purify.sanitize(html, { ...settings, RETURN_DOM_FRAGMENT: true })

/** The same for a mail, with its classes and style sheets: for a shadow root, where they reach nothing else. */
export const sanitizeMail = (html: string) =>
  purify.sanitize(html, {
    ...settings,
    ALLOWED_TAGS: [...allowedTags, 'style'],
    ALLOWED_ATTR: [...allowedAttributes, 'class'],
    // A style sheet at the beginning would be left out with the page's head.
    FORCE_BODY: true,
    RETURN_DOM_FRAGMENT: true,
  })

/** The addresses from which a picture or a film would load, as far as they belong to other servers. */
const foreignLinks = (element: Element) =>
  ['src', 'poster'].flatMap(name => {
    const address = element.getAttribute(name) ?? ''
    const link = document.createElement('a')
    link.href = address
    // On phones the app itself stands under another address than the server.
    const isOwn = link.origin === location.origin || link.href.startsWith(`${sessionUrlPrefix()}/`)
    return link.protocol.startsWith('http') && !isOwn && !isStoredFile(address) ? link : []
  })

/**
 * Puts links in the place of pictures and films from elsewhere. An answer may rest on what others wrote: by the
 * address of a picture it could tell them what it says, without a tap.
 */
export function linkExternalMedia(area: ParentNode) {
  for (const element of area.querySelectorAll('[src], [poster]')) {
    const [link] = foreignLinks(element)
    if (!link) continue
    link.textContent = element.getAttribute('alt') || link.href
    link.target = '_blank'
    link.rel = 'noopener noreferrer'
    element.replaceWith(link)
  }
}

const mediaNames: Record<string, string> = { IMG: '图片', VIDEO: '视频', AUDIO: '音频' }

/**
 * Shows pictures and films from elsewhere after a tap, all of them at once: their writer could learn from that server
 * who reads the text, and when.
 */
export function blockExternalMedia(...areas: ParentNode[]) {
  const media = areas.flatMap(area => [...area.querySelectorAll('img, video, audio')])
  const held = media.flatMap(element => {
    if (![element, ...element.children].some(part => foreignLinks(part).length)) return []
    const button = document.createElement('button')
    button.type = 'button'
    button.className = 'held'
    button.textContent = `外部${mediaNames[element.tagName]}，点击显示`
    element.replaceWith(button)
    return { button, element }
  })
  function show(event: Event) {
    // The text may stand in a button that opens the editor.
    event.stopPropagation()
    for (const { button, element } of held) button.replaceWith(element)
  }
  for (const { button } of held) button.addEventListener('click', show)
}
