import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { Context } from 'hono'
import { html, raw } from 'hono/html'
import { shells } from './settings'

const read = (path: string) => readFileSync(new URL(path, import.meta.url), 'utf8')
/** The app's colours stand first in its theme. */
const [colours] = /:root \{.*?\}/s.exec(read('../src/theme.css'))!
const style = colours + read('plainPage.css') + read('../src/components/editor/richText.css')
const styleHash = createHash('sha256').update(style).digest('base64')

type Html = ReturnType<typeof html>

interface Heading {
  title: string
  /** Small, below the title: who wrote it, and when. */
  about?: string
}

interface PlainPage extends Heading {
  /** At the right of the title. */
  action?: Html
  /** A `<main>`, with the class `whole` when a single thing fills the page. */
  content: Html
}

const over: PlainPage = {
  title: '页面已失效',
  content: html`<main class="hint">请返回后重新打开。</main>`,
}

/** A page that the server shows without the app, in its looks. Without one it says that it is over. */
export const plainPage = ({ title, about, action, content }: PlainPage = over) =>
  html`<!doctype html>
    <html lang="zh-CN">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width, initial-scale=1" />
      <title>${title}</title>
      ${raw(`<style>${style}</style>`)}
      <header>
        <div>
          <h1>${title}</h1>
          ${about && html`<p class="about">${about}</p>`}
        </div>
        ${action}
      </header>
      ${content}
    </html>`

const mediaNames: Record<string, string> = { img: '图片', audio: '音频' }
/** In the place of what would load from another server: that one would learn who reads the page. */
const linkTo = (address: string, name = '视频') =>
  html`<a href="${raw(address)}" target="_blank" rel="noopener noreferrer">打开${name}</a>`

/** A film of this server, or a link to one elsewhere. */
export const film = (address: string) =>
  /^\/(?!\/)/.test(address)
    ? html`<video src="${address}" controls playsinline></video>`
    : linkTo(html`${address}`.toString())

/**
 * What people wrote with an editor. Its pictures and films of this server load from where the page does: the writer
 * may have reached it under another address. It does not end the place that the page gives it.
 */
export const written = (text: string) =>
  raw(
    text
      .replace(/(\b(?:src|poster)=["']?)https?:\/\/[^\s/"'>]+(?=\/files\/[\da-f]{32})/gi, '$1')
      // In two steps: as one pattern it took 13 s for a tag of 200,000 characters.
      .replace(/<(img|video|audio|iframe)\b[^<>]*>/gi, (tag, name: string) => {
        const [, address] = /\bsrc\s*=\s*["']?((?:https?:)?\/\/[^\s"'<>]+)/i.exec(tag) ?? []
        return address ? linkTo(address, mediaNames[name.toLowerCase()]).toString() : tag
      })
      .replace(/<\/(?=main|written-text)/gi, '</no-'),
  )

export interface WrittenPage extends Heading {
  /** `written` for what was written with an editor. */
  text: Html
  files?: { name: string; url: string }[]
}

/** Nothing in the page runs, and it is no part of the app to the browser. */
const policy = [
  'sandbox allow-popups allow-popups-to-escape-sandbox allow-downloads',
  "default-src 'none'",
  // A writer's own sheet could hide who wrote it. Colours stand with the words.
  `style-src 'sha256-${styleHash}'`,
  "style-src-attr 'unsafe-inline'",
  "img-src 'self' data:",
  "media-src 'self'",
  `frame-ancestors 'self' ${shells.join(' ')}`,
].join('; ')

/** Answers with what people wrote: a report, an article, a sheet. */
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
