import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { Context } from 'hono'
import { html, raw } from 'hono/html'
import { appOrigins } from './settings'

const readText = (path: string) => readFileSync(new URL(path, import.meta.url), 'utf8')
/** The colours of the app, which are the first rule of its theme. */
const [colours] = /:root \{.*?\}/s.exec(readText('../src/theme.css'))!
const style = colours + readText('plainPage.css') + readText('../src/components/editor/richText.css')
const styleHash = createHash('sha256').update(style).digest('base64')

type Html = ReturnType<typeof html>

interface Heading {
  title: string
  /** Small text below the title: the author and the time. */
  subtitle?: string
}

interface PlainPage extends Heading {
  /** Shown to the right of the title. */
  action?: Html
  /** A `<main>` element. The class `whole` is for a single picture, video or document. */
  content: Html
}

const expiredPage: PlainPage = {
  title: '页面已失效',
  content: html`<main class="hint">请返回后重新打开。</main>`,
}

/** Returns a page that looks like the app, but works without it. By default it says that the link has expired. */
export const plainPage = ({ title, subtitle, action, content }: PlainPage = expiredPage) =>
  html`<!doctype html>
    <html lang="zh-CN">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width, initial-scale=1" />
      <title>${title}</title>
      ${raw(`<style>${style}</style>`)}
      <header>
        <div>
          <h1>${title}</h1>
          ${subtitle && html`<p class="about">${subtitle}</p>`}
        </div>
        ${action}
      </header>
      ${content}
    </html>`

const mediaLabels: Record<string, string> = { img: '图片', audio: '音频' }
/**
 * Returns a link, which replaces content of another server. Loading the content would tell that server who reads the
 * page.
 */
const linkInstead = (address: string, name = '视频') =>
  html`<a href="${raw(address)}" target="_blank" rel="noopener noreferrer">打开${name}</a>`

/** Returns a player for a video of this server, or a link to a video elsewhere. */
export const videoPlayer = (address: string) =>
  /^\/(?!\/)/.test(address)
    ? html`<video src="${address}" controls playsinline></video>`
    : linkInstead(html`${address}`.toString())

/**
 * Makes HTML from an editor safe to show. Files of this server load from the address of the page, since the author
 * may have used another address of the server. Closing tags can't end the element around the text.
 */
export const editorHtml = (text: string) =>
  raw(
    text
      .replace(/(\b(?:src|poster)=["']?)https?:\/\/[^\s/"'>]+(?=\/files\/[\da-f]{32})/gi, '$1')
      // Two steps: a single pattern took 13 s for a tag of 200,000 characters.
      .replace(/<(img|video|audio|iframe)\b[^<>]*>/gi, (tag, name: string) => {
        const [, address] = /\bsrc\s*=\s*["']?((?:https?:)?\/\/[^\s"'<>]+)/i.exec(tag) ?? []
        return address ? linkInstead(address, mediaLabels[name.toLowerCase()]).toString() : tag
      })
      .replace(/<\/(?=main|written-text)/gi, '</no-'),
  )

export interface WrittenPage extends Heading {
  /** Use `editorHtml` for text from an editor. */
  text: Html
  files?: { name: string; url: string }[]
}

/** Forbids scripts, and isolates the page from the app. */
const policy = [
  'sandbox allow-popups allow-popups-to-escape-sandbox allow-downloads',
  "default-src 'none'",
  // Only allows the page's own style sheet: one by the author could hide who wrote the text. Inline styles are needed
  // for colours.
  `style-src 'sha256-${styleHash}'`,
  "style-src-attr 'unsafe-inline'",
  "img-src 'self' data:",
  "media-src 'self'",
  `frame-ancestors 'self' ${appOrigins.join(' ')}`,
].join('; ')

/** Responds with a page of text by users: a report, an article, a spreadsheet. */
export function writtenPage(c: Context, page?: WrittenPage) {
  c.header('Content-Security-Policy', policy)
  if (!page) return c.html(plainPage())
  const { text, files = [], ...heading } = page
  const links = files.map(
    ({ name, url }) => html`<li><a href="${url}" target="_blank" rel="noopener">${name}</a></li>`,
  )
  const content = html`<main>
    <written-text class="rich-text">${text}</written-text>
    ${
      links.length
        ? html`<ul class="files">
            ${links}
          </ul>`
        : ''
    }
  </main>`
  return c.html(plainPage({ ...heading, content }))
}

export const table = (rows: string[][], header: string[] = []) =>
  html`<table>
    <tr>
      ${header.map(name => html`<th>${name}</th>`)}
    </tr>
    ${rows.map(
      cells =>
        html`<tr>
          ${cells.map(cell => html`<td>${cell}</td>`)}
        </tr>`,
    )}
  </table>`
