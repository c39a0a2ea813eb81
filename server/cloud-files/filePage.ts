import { readFileSync } from 'node:fs'
import { html, raw } from 'hono/html'
import type { CloudFile } from '../../src/api/records/cloud'

const style = raw(readFileSync(new URL('filePage.css', import.meta.url), 'utf8'))

const hint = html`<p class="hint">这种文件不能在这里显示，请下载后打开。</p>`

/** What a phone's browser shows by itself. Some of them show no PDF. */
function content(address: string, type: string) {
  if (/^(png|jpe?g|gif|webp|bmp)$/i.test(type)) return html`<img src="${address}" alt="" />`
  if (/^(mp4|webm|mov)$/i.test(type)) return html`<video src="${address}" controls playsinline></video>`
  if (/^(mp3|m4a|aac|wav|ogg)$/i.test(type)) return html`<audio src="${address}" controls></audio>`
  if (/^txt$/i.test(type)) return html`<iframe src="${address}" title="内容"></iframe>`
  if (/^pdf$/i.test(type)) return html`<object data="${address}" type="application/pdf">${hint}</object>`
  return hint
}

const size = (bytes: number) =>
  bytes < 1024 * 1024 ? `${Math.ceil(bytes / 1024)} KB` : `${(bytes / 1024 / 1024).toFixed(1)} MB`

/** The page that the app opens to view a file of the drive; without one it says that it is over. */
export const filePage = (
  file?: Pick<CloudFile, 'fileShowName' | 'fileType' | 'fileSize'> & { address: string },
) =>
  html`<!doctype html>
    <html lang="zh-CN">
      <meta charset="utf-8" />
      <meta name="viewport" content="width=device-width, initial-scale=1" />
      <title>${file?.fileShowName ?? '文件'}</title>
      <style>
        ${style}
      </style>
      ${
        file
          ? html`<header>
                <span class="type">${file.fileType.slice(0, 4)}</span>
                <h1>${file.fileShowName}<small>${size(file.fileSize)}</small></h1>
                <a href="${file.address}" download="${file.fileShowName}">下载</a>
              </header>
              <main>${content(file.address, file.fileType)}</main>`
          : html`<main><p class="hint">页面已失效，请返回后重新打开。</p></main>`
      }
    </html>`
