import { Hono } from 'hono'
import { html, raw } from 'hono/html'
import { z } from 'zod'
import type { CloudFile } from '../../src/api/records/cloud'
import { formatDate } from '../../src/app/dates'
import { body, ok, Refused, rows } from '../answers'
import { Records, type Stored } from '../records'
import type { CompanyEnv, Services } from '../services'
import { serverAddress } from '../settings'

/** A file or folder of the drive. Its id is the `pkid`. */
type CloudRecord = Omit<CloudFile, 'pkid' | 'createTime'>

const cloudFiles = ({ db }: Pick<Services, 'db'>) => new Records<CloudRecord>(db, 'cloud-file')

const show = (file: Stored<CloudRecord>): CloudFile => ({
  ...file,
  pkid: file.id,
  createTime: formatDate(file.createdAt),
})

const name = z.string().trim().min(1).max(300)
const form = z.object({
  fileNickName: name,
  fileShowName: name,
  /** Where an upload was stored: no address of another place. */
  filePath: z.string().regex(/^\/?\w[\w%.-]*(\/\w[\w%.-]*)*$/),
  fileType: z.string().max(100),
  fileSize: z.coerce.number().default(0),
  listType: z.coerce
    .number()
    .pipe(z.literal([1, 2, 3, 4]))
    .default(1),
  parentPkid: z.coerce.string().default('0'),
})

const addressOf = ({ filePath }: Pick<CloudFile, 'filePath'>) => `/${filePath.replace(/^\//, '')}`

/** The files that people keep on the server. Every attachment is one of its sender's own files. */
export function routes(services: Services) {
  const { now, codes, settings } = services
  const files = cloudFiles(services)

  /** What the user may do: 1 edit, 0 view, null when there is no such file. */
  function rightOn(pkid: string, { companyId, userId }: { companyId: string; userId: string }) {
    const file = files.get(pkid)
    if (file?.companyId !== companyId) return null
    return file.createId === userId ? 1 : 0
  }

  return new Hono<CompanyEnv>()
    .get('/system/list/list', c => {
      const { listType = '1', parentPkid = '0', status = '1', fileShowName = '', ...page } = c.req.query()
      const { companyId, userId } = c.get('user')
      const { list, total } = files.page(page, {
        company: companyId,
        owner: userId,
        where: { listType: Number(listType) as CloudFile['listType'], parentPkid, status: Number(status) },
        match: file => file.fileShowName.includes(fileShowName),
      })
      return rows(c, { list: list.map(show), total })
    })
    .post('/system/list/addFile', async c => {
      const file = await body(c, form)
      const { companyId, userId } = c.get('user')
      const fileUrl = new URL(addressOf(file), serverAddress(settings, c.req)).href
      const record = { ...file, fileUrl, status: 1, sort: 1 }
      return ok(c, show(files.insert(record, { company: companyId, owner: userId, at: now() })))
    })
    .get('/oss/auth/getAuth', c => ok(c, rightOn(c.req.query('pkid') ?? '', c.get('user'))))
    .get('/system/list/editFile', c => {
      const { fileid = '' } = c.req.query()
      if (rightOn(fileid, c.get('user')) === null) throw new Refused('文件不存在')
      return ok(c, `${serverAddress(settings, c.req)}/webView/file?code=${codes.give('file', fileid)}`)
    })
}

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

/** The page that the app opens to view a file of the drive. */
export function pages(services: Services) {
  const files = cloudFiles(services)
  return new Hono().get('/webView/file', c => {
    const file = files.get(services.codes.take('file', c.req.query('code') ?? '') ?? '')
    const address = file && addressOf(file)
    return c.html(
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
                    <a href="${address}" download="${file.fileShowName}">下载</a>
                  </header>
                  <main>${content(address!, file.fileType)}</main>`
              : html`<main><p class="hint">页面已失效，请返回后重新打开。</p></main>`
          }
        </html>`,
    )
  })
}

const css = String.raw
const style = raw(css`
  html,
  body {
    height: 100%;
    margin: 0;
  }
  body {
    display: flex;
    flex-direction: column;
    background: #f4f6f9;
    color: #1d2733;
    font:
      15px/1.5 -apple-system,
      'PingFang SC',
      'Noto Sans CJK SC',
      'Microsoft YaHei',
      sans-serif;
  }
  header {
    display: flex;
    align-items: center;
    gap: 12px;
    padding: 12px 16px;
    background: #fff;
  }
  h1 {
    flex: 1;
    min-width: 0;
    margin: 0;
    font-size: 15px;
    font-weight: 600;
    overflow-wrap: anywhere;
  }
  small {
    display: block;
    color: #97a3b0;
    font-size: 12px;
    font-weight: 400;
  }
  .type {
    display: grid;
    place-items: center;
    flex: none;
    width: 36px;
    height: 44px;
    border-radius: 6px;
    background: #eaf4ff;
    color: #2b7fe0;
    font-size: 11px;
    font-weight: 600;
    text-transform: uppercase;
  }
  a {
    flex: none;
    padding: 10px 18px;
    border-radius: 10px;
    background: #55aaff;
    color: #fff;
    font-size: 14px;
    text-decoration: none;
  }
  main {
    display: flex;
    flex: 1;
    align-items: center;
    justify-content: center;
    min-height: 0;
  }
  img,
  video {
    max-width: 100%;
    max-height: 100%;
  }
  iframe,
  object {
    width: 100%;
    height: 100%;
    border: 0;
    background: #fff;
  }
  .hint {
    padding: 24px;
    color: #5c6b7a;
    text-align: center;
  }
`)
