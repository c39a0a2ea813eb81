import { Hono } from 'hono'
import { z } from 'zod'
import type { CloudFile } from '../../src/api/records/cloud'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/dates'
import { body, listQuery, ok, query, Refused, rows } from '../answers'
import { filePage } from '../cloud-files/filePage'
import { noteFiles, storedName } from '../filePlaces'
import { Records, type Stored } from '../records'
import type { CompanyEnv, Services } from '../services'
import { serverAddress } from '../settings'

/** A file or folder of the drive. Its id is the `pkid`. */
type CloudRecord = Omit<CloudFile, 'pkid' | 'createTime'>

const cloudFiles = ({ db }: Pick<Services, 'db'>) =>
  new Records<CloudRecord>(db, 'cloud-file', {
    fields: ['listType', 'parentPkid', 'status', 'fileShowName', 'filePath'],
  })

const show = (file: Stored<CloudRecord>): CloudFile => ({
  ...file,
  pkid: file.id,
  createTime: formatDate(file.createdAt),
})

const name = z.string().trim().min(1).max(300)
const listType = z.coerce
  .number()
  .pipe(z.literal([1, 2, 3, 4]))
  .default(1)
const form = z.object({
  fileNickName: name,
  fileShowName: name,
  /** Where an upload was stored: no address of another place. */
  filePath: z.string().regex(/^\/?\w[\w%.-]*(\/\w[\w%.-]*)*$/),
  fileType: z.string().max(100),
  fileSize: z.coerce.number().default(0),
  listType,
  parentPkid: z.coerce.string().default('0'),
})
const filesQuery = listQuery({
  listType,
  parentPkid: z.string().default('0'),
  /** 0 lists the recycle bin. */
  status: z.coerce.number().default(1),
  fileShowName: z.string().optional(),
})

const addressOf = ({ filePath }: Pick<CloudFile, 'filePath'>) => `/${filePath.replace(/^\//, '')}`

export const steps = {
  /** Records and messages of earlier versions. */
  'places of files'({ db }: Services) {
    const rows = db
      .prepare(
        `select id, data as text from records where instr(data, 'files/')
          union all select id, payload from chat_message where instr(payload, 'files/')`,
      )
      .all() as { id: string; text: string }[]
    for (const { id, text } of rows) noteFiles((sql, ...values) => db.prepare(sql).run(values), id, text)
  },
}

/** The files that people keep on the server. Every attachment is one of its sender's own files. */
export function routes(services: Services) {
  const { db, now, access, codes, settings } = services
  const files = cloudFiles(services)

  /** What the user may do: 1 edit, 0 view because it was sent or attached to something they may read, 5 nothing. */
  function rightOn(pkid: string, user: SessionUser) {
    const file = files.get(pkid)
    if (!file) return 5
    if (file.createId === user.userId) return 1
    const places = db
      .prepare('select place from file_places where file = ?')
      .all(storedName(addressOf(file))) as { place: string }[]
    return places.some(({ place }) => access.canRead(place, user)) ? 0 : 5
  }

  return new Hono<CompanyEnv>()
    .get('/system/list/list', c => {
      const { fileShowName, listType, parentPkid, status, ...page } = query(c, filesQuery)
      const { companyId, userId } = c.get('user')
      const { list, total } = files.page(page, {
        company: companyId,
        owner: userId,
        where: { listType, parentPkid, status, fileShowName: { contains: fileShowName } },
      })
      return rows(c, { list: list.map(show), total })
    })
    .post('/system/list/addFile', async c => {
      const file = await body(c, form)
      const { companyId, userId } = c.get('user')
      const fileUrl = new URL(addressOf(file), serverAddress(settings, c.req)).href
      // Asked again after the answer was lost, it is the same file.
      const { filePath, parentPkid } = file
      const listed = files.find({
        company: companyId,
        owner: userId,
        where: { filePath, parentPkid, status: 1 },
      })
      const record = { ...file, fileUrl, status: 1, sort: 1 }
      return ok(c, show(listed ?? files.insert(record, { company: companyId, owner: userId, at: now() })))
    })
    .get('/oss/auth/getAuth', c => ok(c, rightOn(c.req.query('pkid') ?? '', c.get('user'))))
    .get('/system/list/editFile', c => {
      const { fileid = '' } = c.req.query()
      if (rightOn(fileid, c.get('user')) === 5) throw new Refused('文件不存在')
      return ok(c, `${serverAddress(settings, c.req)}/webView/file?code=${codes.give('file', fileid)}`)
    })
}

export function pages(services: Services) {
  const files = cloudFiles(services)
  return new Hono().get('/webView/file', c => {
    const file = files.get(services.codes.take('file', c.req.query('code') ?? '') ?? '')
    return c.html(filePage(file && { ...file, address: addressOf(file) }))
  })
}
