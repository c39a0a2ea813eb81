import { extname } from 'node:path'
import { Hono, type Context } from 'hono'
import { z } from 'zod'
import type { CloudFile } from '../../src/api/records/cloud'
import { formatDate } from '../../src/app/formatting/dates'
import { body, change, validate, listQuery, ok, query, Refused, okRows } from '../http/responses'
import { driveOf, isFolder, pathOf, type StoredEntry } from '../cloud-files/drive'
import { filePage } from '../cloud-files/filePage'
import { parentFolderId, toPlace } from '../cloud-files/places'
import { removeSharedFiles, seedSharedFiles } from '../cloud-files/seed'
import { Transfers } from '../cloud-files/transfers'
import { batchIds, requiredText, oneOf, storedPath } from '../http/fields'
import { addFileReferences } from '../storage/fileReferences'
import { plainPage } from '../plainPage'
import { pageOf } from '../storage/records'
import type { RouteEnv, Services } from '../services'
import { serverAddress } from '../settings'
import { takesFile } from '../http/uploads'

const name = requiredText(300)
const listType = oneOf(1, 2, 3, 4)
/** Undefined at the top level, for which the app sends 0 or an empty text. */
const folderId = z
  .union([z.string(), z.number()])
  .nullish()
  .transform(id => (id && String(id) !== '0' ? String(id) : undefined))
const destination = z.object({
  listType: listType.default(1),
  parentPkid: folderId,
  cooperateType: oneOf(1, 2).catch(1),
  cooperateAuther: z
    .string()
    .nullish()
    .transform(whom => whom || undefined),
})
/** The `ID` of the chat message that contains the file. */
const messageId = z.string().max(128).optional()
const fileForm = destination.extend({
  fileNickName: name.optional(),
  fileShowName: name,
  filePath: storedPath,
  fileType: z.string().max(100),
  fileSize: z.coerce.number().default(0),
  message: messageId,
})
const filesQuery = listQuery({
  listType: listType.optional(),
  parentPkid: folderId,
  /** 0 for the recycle bin. */
  status: z.coerce.number().default(1),
  fileShowName: z.string().optional(),
  fileType: z.string().optional(),
  auther: z.string().optional(),
  /** Leaves out folders, for users who choose an attachment. */
  onlyFiles: z.literal('true').optional(),
})
const chatQuery = z.object({
  cooperateType: oneOf(1, 2),
  userCode: z.string().min(1),
})
const copyForm = chatQuery.extend({ pkid: z.string(), message: messageId })

export const migrations = {
  /** Stores which files the records and messages of earlier versions contain. */
  'places of files'({ db }: Services) {
    const rows = db
      .prepare(
        `select id, data as text from records where instr(data, 'files/')
          union all select id, payload from chat_message where instr(payload, 'files/')`,
      )
      .all() as { id: string; text: string }[]
    for (const { id, text } of rows)
      addFileReferences((sql, ...values) => db.prepare(sql).run(values), id, text)
  },
  /** Files of earlier versions have no `place`. They become their creator's own files. */
  'areas of the drive'(services: Services) {
    const { entries } = driveOf(services)
    for (const { id, createId } of entries.list({ where: { place: null } }))
      entries.change(id, { place: toPlace({ listType: 1, areaOwnerId: createId }), sort: 1 })
  },
  'shared files of the sample company alone': removeSharedFiles,
}

export const companyMigrations = {
  'shared files': seedSharedFiles,
}

const moveForm = destination.extend({ pkid: z.coerce.string().pipe(batchIds) })
const folderName = z.string().trim().min(1, '请输入内容').max(300)
/** Folders of chats need no name, since the chat's name is shown. */
const folderForm = destination.extend({ fileShowName: z.string().nullish() })
const renameForm = z.object({ pkid: z.coerce.string(), fileShowName: folderName })
const restoreForm = z.object({ pkid: z.coerce.string(), status: z.literal(1) })
const uploadFields = destination.extend({ fileShowName: name, fileType: z.string().max(100).default('') })
const transfersQuery = listQuery({ transferType: z.string().optional() })

/** The cloud drive. The app also adds attachments to the user's own files. */
export function routes(services: Services) {
  const { oneTimeCodes, settings } = services
  const drive = driveOf(services)
  const transfers = new Transfers(services)

  const addressOf = (c: Context<RouteEnv>, path: string) =>
    path && new URL(path, serverAddress(settings, c.req)).href

  function show(c: Context<RouteEnv>, entry: StoredEntry): CloudFile {
    const { id, place, fileNickName, fileType, fileSize, sort, createdAt, deletedAt, mark } = entry
    const filePath = mark ? '' : pathOf(entry)
    return {
      pkid: id,
      fileNickName,
      fileShowName: drive.displayName(entry, c.get('user')),
      filePath,
      fileUrl: addressOf(c, filePath),
      fileType,
      fileSize,
      listType: drive.areaOf(entry),
      parentPkid: parentFolderId(place) ?? '0',
      status: deletedAt ? 0 : 1,
      sort,
      createTime: formatDate(createdAt),
    }
  }

  return new Hono<RouteEnv>()
    .get('/system/list/list', c => {
      const { status, auther, ...filter } = query(c, filesQuery)
      const user = c.get('user')
      // Results from the whole drive also say where each file is.
      const isEverywhere = !filter.listType && !filter.parentPkid
      const locationOf = (entry: StoredEntry) =>
        isEverywhere ? { where: drive.locationText(entry, user) } : {}
      const page =
        status === 0 ? drive.listBin(filter, user) : drive.list({ ...filter, own: !!auther }, filter, user)
      return okRows(c, {
        ...page,
        list: page.list.map(entry => ({ ...show(c, entry), ...locationOf(entry) })),
      })
    })
    .post('/system/list', takesFile, async c => {
      const user = c.get('user')
      return transfers.receive(c, user, ({ fields, name, path: filePath, size: fileSize }) => {
        const { fileShowName, ...where } = validate({ fileShowName: name, ...fields }, uploadFields)
        const fileType = extname(filePath).slice(1) || where.fileType
        const place = drive.resolveDestination(where, user)
        return show(c, drive.add({ fileShowName, fileType, filePath, fileSize, place }, user))
      })
    })
    .put('/system/list', async c => {
      const { pkid } = await body(c, restoreForm)
      return change(c, () => drive.restore(pkid, c.get('user')))
    })
    .post('/system/list/renameFile', async c => {
      const { pkid, fileShowName } = await body(c, renameForm)
      return change(c, () => drive.rename(pkid, fileShowName, c.get('user')))
    })
    .post('/system/list/moveFile', async c => {
      const { pkid, ...where } = await body(c, moveForm)
      return change(c, () => drive.move(pkid, where, c.get('user')))
    })
    .post('/system/list/recover/:ids', c =>
      change(c, () => drive.delete(validate(c.req.param('ids'), batchIds), c.get('user'))),
    )
    .get('/system/list/lookFile/:pkid', c => ok(c))
    .get('/oss/transfer/list', c => {
      const user = c.get('user')
      const { transferType, ...page } = query(c, transfersQuery)
      const running = () => transfers.running(user)
      const { list, total } = transferType
        ? transfers.page(page, user)
        : pageOf(running(), { pageSize: 1000 })
      return okRows(c, {
        list: list.map(({ filePath, ...transfer }) => ({ ...transfer, fileUrl: addressOf(c, filePath) })),
        total,
      })
    })
    .get('/system/list/queryCooperateList', c => {
      const { cooperateType, userCode } = query(c, chatQuery)
      return ok(c, drive.findChatFolder(c.get('user'), cooperateType, userCode)?.id ?? '')
    })
    .post('/system/list/addDir', async c => {
      const user = c.get('user')
      const { fileShowName, ...where } = await body(c, folderForm)
      const { cooperateType, cooperateAuther } = where
      if (cooperateAuther)
        return change(c, () => show(c, drive.findOrCreateChatFolder(user, cooperateType, cooperateAuther)))
      const name = validate(fileShowName ?? '', folderName)
      return change(c, () => show(c, drive.addFolder(name, drive.resolveDestination(where, user), user)), {
        onResubmit: ({ pkid }) => show(c, drive.resubmitFolder(pkid, name, user)),
      })
    })
    .post('/system/list/addFile', async c => {
      const file = await body(c, fileForm)
      const user = c.get('user')
      const { fileNickName, fileShowName, filePath, fileType, fileSize, message } = file
      return change(c, () => {
        drive.checkNotRecalled(message)
        const place = drive.resolveDestination(file, user)
        const entry = isFolder(file)
          ? drive.addFolderCopy(filePath, place, user, message)
          : drive.addFile({ fileNickName, fileShowName, filePath, fileType, fileSize, message }, place, user)
        return show(c, entry)
      })
    })
    .get('/system/list/copyFile', c => {
      const { pkid, cooperateType, userCode, message } = query(c, copyForm)
      const user = c.get('user')
      return change(c, () => {
        const folder = drive.findOrCreateChatFolder(user, cooperateType, userCode)
        return show(c, drive.copy(pkid, folder.id, user, { message, isApart: true }))
      })
    })
    .get('/oss/auth/getAuth', c => ok(c, drive.accessCode(c.req.query('pkid') ?? '', c.get('user'))))
    .get('/system/list/editFile', c => {
      const { fileid = '' } = c.req.query()
      if (drive.accessCode(fileid, c.get('user')) !== 0) throw new Refused('文件不存在')
      return ok(
        c,
        `${serverAddress(settings, c.req)}/webView/file?code=${oneTimeCodes.issue('file', fileid)}`,
      )
    })
}

export function pages(services: Services) {
  const { entries } = driveOf(services)
  return new Hono().get('/webView/file', c => {
    const file = entries.get(services.oneTimeCodes.redeem('file', c.req.query('code') ?? '') ?? '')
    return c.html(plainPage(file && filePage(file, pathOf(file))))
  })
}
