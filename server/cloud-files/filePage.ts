import { html } from 'hono/html'
import type { CloudFile } from '../../src/api/records/cloud'

const hint = html`<p class="hint">这种文件不能在这里显示，请下载后打开。</p>`

/** Shows the file if browsers can display its type. Some browsers show `hint` in place of a PDF. */
function content(address: string, type: string) {
  if (/^(png|jpe?g|gif|webp|bmp)$/i.test(type)) return html`<img src="${address}" alt="" />`
  if (/^(mp4|webm|mov)$/i.test(type)) return html`<video src="${address}" controls playsinline></video>`
  if (/^(mp3|m4a|aac|wav|ogg)$/i.test(type)) return html`<audio src="${address}" controls></audio>`
  if (/^txt$/i.test(type)) return html`<iframe src="${address}" title="内容"></iframe>`
  if (/^pdf$/i.test(type)) return html`<object data="${address}" type="application/pdf">${hint}</object>`
  return hint
}

const sizeText = (bytes: number) =>
  bytes < 1024 * 1024 ? `${Math.ceil(bytes / 1024)} KB` : `${(bytes / 1024 / 1024).toFixed(1)} MB`

export const filePage = (
  { fileShowName, fileType, fileSize }: Pick<CloudFile, 'fileShowName' | 'fileType' | 'fileSize'>,
  address: string,
) => ({
  title: fileShowName,
  subtitle: `${fileType.toUpperCase()} ${sizeText(fileSize)}`,
  action: html`<a class="button" href="${address}" download="${fileShowName}">下载</a>`,
  content: html`<main class="whole">${content(address, fileType)}</main>`,
})
