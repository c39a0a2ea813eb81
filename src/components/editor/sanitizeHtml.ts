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
  for (const [name, property] of Object.entries(stylesOfAttributes)) {
    const value = node.getAttribute(name)
    if (value && !node.style.getPropertyValue(property)) node.style.setProperty(property, value)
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
  // This also removes styles that the browser didn't understand.
  if (node.style.cssText) node.setAttribute('style', node.style.cssText)
  else node.removeAttribute('style')
  if (node.tagName === 'A') {
    // Without "https://", the link would lead to a page of the app.
    const address = node.getAttribute('href') ?? ''
    if (/^www\./i.test(address)) node.setAttribute('href', toWebAddress(address) ?? '')
    node.setAttribute('target', '_blank')
    node.setAttribute('rel', 'noopener noreferrer')
  }
  // Loads stored files from the server's current address, since the author may have used another.
  for (const name of ['src', 'poster']) {
    const url = node.getAttribute(name)
    if (url && isStoredFile(url)) node.setAttribute(name, fileAddress({ url }))
  }
  if (node.tagName === 'VIDEO' || node.tagName === 'AUDIO') node.setAttribute('controls', '')
})

// CSS classes are removed, since the app has styles for them. Only the language of code blocks is kept.
purify.addHook('uponSanitizeAttribute', (_node, attribute) => {
  if (attribute.attrName === 'class') attribute.forceKeepAttr = /^language-[\w-]+$/.test(attribute.attrValue)
})

const settings = {
  ALLOWED_TAGS: allowedTags,
  ALLOWED_ATTR: allowedAttributes,
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
}

/** This many tags and CSS rules freeze a slow phone for 2 s. */
const maxTags = 20_000

/** Returns HTML with more than `maxTags` as plain text, since parsing it would take seconds. Otherwise `undefined`. */
export function plainTextIfTooComplex(html: string) {
  if (html.split(/[<{]/, maxTags + 1).length <= maxTags) return
  const element = document.createElement('div')
  element.style.whiteSpace = 'pre-line'
  element.textContent = textOfHtml(html)
  return element
}

/** Removes everything harmful from HTML that others have written. */
export const sanitizeHtml = (html: string) => purify.sanitize(html, settings)

/** Like `sanitizeHtml`, but returns DOM nodes. */
export const sanitizeToFragment = (html: string) =>
  purify.sanitize(html, { ...settings, RETURN_DOM_FRAGMENT: true })

/**
 * Like `sanitizeToFragment`, but keeps classes and style sheets. Only for a shadow root, where they don't affect the
 * app.
 */
export const sanitizeMail = (html: string) =>
  purify.sanitize(html, {
    ...settings,
    ALLOWED_TAGS: [...allowedTags, 'style'],
    ALLOWED_ATTR: [...allowedAttributes, 'class'],
    // Otherwise a style sheet at the beginning would be removed with the page's head.
    FORCE_BODY: true,
    RETURN_DOM_FRAGMENT: true,
  })

/** Returns links to the files that a picture or video would load from other servers. */
const externalLinks = (element: Element) =>
  ['src', 'poster'].flatMap(name => {
    const address = element.getAttribute(name) ?? ''
    const link = document.createElement('a')
    link.href = address
    // On phones, the app has another origin than the server.
    const isOwn = link.origin === location.origin || link.href.startsWith(`${sessionUrlPrefix()}/`)
    return link.protocol.startsWith('http') && !isOwn && !isStoredFile(address) ? link : []
  })

/**
 * Replaces pictures and videos from other servers with links. A text that the AI has read could make the AI write its
 * answer into a picture's address: loading that picture would send the answer to the text's author.
 */
export function linkExternalMedia(area: ParentNode) {
  for (const element of area.querySelectorAll('[src], [poster]')) {
    const [link] = externalLinks(element)
    if (!link) continue
    link.textContent = element.getAttribute('alt') || link.href
    link.target = '_blank'
    link.rel = 'noopener noreferrer'
    element.replaceWith(link)
  }
}

const mediaNames: Record<string, string> = { IMG: '图片', VIDEO: '视频', AUDIO: '音频' }

/**
 * Hides pictures and videos from other servers until a tap on one of them shows all. Otherwise the author could find
 * out who reads the text, and when.
 */
export function blockExternalMedia(...areas: ParentNode[]) {
  const media = areas.flatMap(area => [...area.querySelectorAll('img, video, audio')])
  const blocked = media.flatMap(element => {
    if (![element, ...element.children].some(part => externalLinks(part).length)) return []
    const button = document.createElement('button')
    button.type = 'button'
    button.className = 'held'
    button.textContent = `外部${mediaNames[element.tagName]}，点击显示`
    element.replaceWith(button)
    return { button, element }
  })
  function showMedia(event: Event) {
    // The text may be inside a button that opens the editor.
    event.stopPropagation()
    for (const { button, element } of blocked) button.replaceWith(element)
  }
  for (const { button } of blocked) button.addEventListener('click', showMedia)
}
