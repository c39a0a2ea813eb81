import { randomBytes } from 'node:crypto'
import { copyFileSync, existsSync, linkSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import { TYPES } from '../../src/chat/client/types'
import type { CloudListType } from '../../src/api/records/cloud'
import type { SessionUser } from '../../src/api/records/session'
import { isAllowedInArea, areaRulesOf } from '../../src/features/cloud-drive/rules'
import { Refused, savedAlready } from '../http/responses'
import type { MessageRow } from '../chat/database'
import { checkReachable } from '../chat/sending'
import { groupThread, threadOf } from '../chat/threads'
import { afterCommit, atomic } from '../storage/database'
import { storedName } from '../storage/fileReferences'
import { newId, pageOf, Records, type PageQuery, type Stored } from '../storage/records'
import { defineDomain, type Services } from '../services'
import { parentFolderId, nowhere, toPlace, parseAreaRoot, type AreaRoot } from './places'

/** A file or folder of the drive. Its id is the `pkid`. */
export interface Entry {
  fileShowName: string
  fileNickName?: string
  /** The extension, or "list" for a folder. */
  fileType: string
  /** Path of the stored content. Empty for folders. */
  filePath: string
  fileSize: number
  /** Folders have 0 and come first. */
  sort: 0 | 1
  /** The parent folder's id, or the root of an area as `toPlace` writes it. */
  place: string
  /** Id of the chat message that contains the file or folder. */
  message?: string
  /** For entries in the bin: their former place, and the time of the deletion. */
  deletedFrom?: string
  deletedAt?: number
  /** Set if a shared entry can't be opened: -1 without the right to edit, 5 without the right to view. */
  mark?: -1 | 5
}

export type StoredEntry = Stored<Entry>

type Owner = Pick<SessionUser, 'companyId' | 'userId'>

interface CopyOptions extends Owner {
  /** Whether to copy the stored content too, so that it can be deleted separately. */
  isApart: boolean
}
/** Ids of an entry, of its copy, and of the folder for the copy. */
type Pair = [original: string, copy: string, place: string]
const copyBatchSize = 20

const maxDaysInBin = 30

export const isFolder = ({ fileType }: Pick<Entry, 'fileType'>) => fileType === 'list'
/** Folders have a path too, since chat messages refer to files by their paths. */
const folderPath = /^\/?folders\/(\d+)$/
export const pathOf = (entry: StoredEntry) =>
  isFolder(entry) ? `/folders/${entry.id}` : `/${entry.filePath.replace(/^\//, '')}`

export interface Destination {
  listType: CloudListType
  parentPkid?: string
  /** For the folder of a chat: 1 with a person, 2 with a group. */
  cooperateType?: 1 | 2
  /** `userCode` of the person, or id of the group. */
  cooperateAuther?: string
}

export interface EntryFilter {
  listType?: CloudListType
  parentPkid?: string
  fileShowName?: string
  fileType?: string
  /** Only entries that the user has added. */
  own?: boolean
  onlyFiles?: unknown
}

const missingFile = () => new Refused('该文件不存在或您无权查看')

/** The cloud drive: files in four areas, with their permissions. */
export class Drive {
  readonly entries

  constructor(private readonly services: Services) {
    this.entries = new Records<Entry>(services.db, 'cloud-file', {
      fields: ['place', 'sort', 'fileShowName', 'fileType', 'filePath', 'deletedAt', 'message'],
      orders: [
        ['place', { sort: 'asc' }],
        ['place', { deletedAt: 'desc' }],
        ['createId', { sort: 'asc' }],
      ],
      searchTexts: ({ fileShowName, sort, mark }) => (sort && !mark ? [fileShowName] : []),
    })
    services.jobQueue.on('drive bin', id => {
      if (parseAreaRoot(this.entries.get(id)?.place ?? nowhere)?.isBin) this.removeForGood(id)
    })
    services.jobQueue.on('drive removal', id => this.removeForGood(id))
    services.jobQueue.on('drive emptying', folder =>
      services.jobQueue.enqueueAll('drive removal', this.entries.ids({ where: { place: folder } })),
    )
    services.jobQueue.on('drive copies', text => {
      const [options, ...pairs] = JSON.parse(text) as [CopyOptions, ...Pair[]]
      for (const [original, id, place] of pairs) {
        const entry = this.entries.get(original)
        if (entry && this.canCopy(entry, options)) this.addCopy(entry, options, { place }, id)
      }
    })
    services.chat.threads.onRecall.add(message => this.removeRecalled(message))
    services.access.add('cloud-file', {
      find: id => this.entries.get(id),
      read: this.canSee,
      change: this.canChange,
    })
    services.search.add('文件', {
      records: this.entries,
      readable: user => ({ where: { place: this.placesOf(user) } }),
      show: this.describe,
    })
  }

  // ---- Permissions

  /** Returns the root of the area or bin that contains an entry. */
  private rootOf({ place }: Pick<Entry, 'place'>) {
    for (let folder; (folder = parentFolderId(place));) place = this.entries.get(folder)?.place ?? nowhere
    return parseAreaRoot(place)
  }

  areaOf = (entry: Pick<Entry, 'place'>) => this.rootOf(entry)?.listType ?? 1
  isLive = (entry: Pick<Entry, 'place'>) => this.rootOf(entry)?.isBin === false

  /** Returns the `areaOwnerId` of each area for this user. Visitors can't see the company's area. */
  private areaOwnersFor({ userId, companyId, dept }: SessionUser): Record<CloudListType, string> {
    const company = this.services.people.isColleague(userId, companyId) ? companyId : ''
    return { 1: userId, 2: company, 3: dept?.deptId ?? '', 4: '' }
  }

  private canSeeArea(root: AreaRoot | undefined, user: SessionUser) {
    if (!root?.areaOwnerId) return false
    const { listType, areaOwnerId } = root
    return listType === 4
      ? this.isInChat(areaOwnerId, user.userCode)
      : areaOwnerId === this.areaOwnersFor(user)[listType]
  }

  private isInChat = (thread: string, userCode: string) =>
    thread.startsWith(TYPES.GROUP)
      ? !!this.services.chat.threads.view(userCode, thread)?.member
      : thread.split('|').includes(userCode)

  canSee = (entry: Pick<Entry, 'place'>, user: SessionUser) => this.canSeeArea(this.rootOf(entry), user)
  canChange = (entry: Pick<Entry, 'place'>, user: SessionUser) =>
    isAllowedInArea(this.areaOf(entry), 'delete') && this.canSee(entry, user)

  /** Returns 0 if the user may open the file, else the reason (see `mark`), or null if there is no such file. */
  accessCode(pkid: string, user: SessionUser) {
    const entry = this.entries.get(pkid)
    if (!entry) return null
    if (entry.mark) return entry.mark
    return this.canSee(entry, user) || this.canReadReference(entry, user) ? 0 : 5
  }

  /** Whether the user may read a form or message that contains the file. */
  private canReadReference(entry: StoredEntry, user: SessionUser) {
    const places = this.services.db
      .prepare('select place from file_places where file = ?')
      .all(storedName(pathOf(entry))) as { place: string }[]
    return places.some(({ place }) => this.services.access.canRead(place, user))
  }

  private findReadable(pkid: string, user: SessionUser) {
    const entry = this.entries.get(pkid)
    if (!entry || this.accessCode(pkid, user) !== 0) throw missingFile()
    return entry
  }

  private findChangeable(pkid: string, user: SessionUser) {
    const entry = this.entries.get(pkid)
    if (!entry || !this.canSee(entry, user)) throw missingFile()
    if (!this.canChange(entry, user)) throw new Refused('共享文件只能查看和下载')
    return entry
  }

  /** Returns the chat if the entry is a chat's folder. */
  private chatOf({ place }: Pick<Entry, 'place'>) {
    const root = parseAreaRoot(place)
    return root?.listType === 4 && !root.isBin ? root.areaOwnerId : undefined
  }

  // ---- Chats

  private threadOf(user: SessionUser, cooperateType: 1 | 2, target: string) {
    return cooperateType === 2 ? groupThread(target) : threadOf(user.userCode, TYPES.C2C + target)
  }

  findChatFolder(user: SessionUser, cooperateType: 1 | 2, target: string) {
    const thread = this.threadOf(user, cooperateType, target)
    return this.isInChat(thread, user.userCode)
      ? this.entries.find({ where: { place: toPlace({ listType: 4, areaOwnerId: thread }) } })
      : undefined
  }

  /** Each chat has one folder, which is created on first use. */
  findOrCreateChatFolder(user: SessionUser, cooperateType: 1 | 2, target: string) {
    const { chat } = this.services
    const thread = this.threadOf(user, cooperateType, target)
    if (cooperateType === 2) chat.threads.requireMember(user.userCode, thread)
    else checkReachable(chat, user.userCode, target)
    return (
      this.findChatFolder(user, cooperateType, target) ??
      this.addFolder('', toPlace({ listType: 4, areaOwnerId: thread }), user)
    )
  }

  checkNotRecalled(ID?: string) {
    if (ID && this.services.chat.threads.byId(ID)?.revoked) throw new Refused('消息已撤回')
  }

  /** Removes files of a recalled message, also from the bin. They stay if a later message of the chat contains them. */
  private removeRecalled({ id, thread, seq }: MessageRow) {
    for (const entry of this.entries.list({ where: { message: id } })) {
      const later = this.services.chat.db.get<{ id: string }>(
        'select id from chat_message where thread = ? and seq > ? and revoked = 0 and instr(payload, ?) limit 1',
        thread,
        seq,
        storedName(pathOf(entry)) || pathOf(entry),
      )
      if (later) this.entries.change(entry.id, { message: later.id })
      else this.removeForGood(entry.id)
    }
  }

  /** Folders of chats are named after the group or the other person. */
  displayName(entry: Entry, { userCode }: SessionUser) {
    const thread = this.chatOf(entry)
    if (!thread) return entry.fileShowName
    const { threads, profiles } = this.services.chat
    const other = thread.split('|').find(code => code !== userCode) ?? userCode
    return threads.group(thread)?.name ?? profiles.of(other).nick
  }

  private changeableRoots({ userId, userCode, dept }: SessionUser): AreaRoot[] {
    const roots = this.chatRoots(userCode)
    if (dept?.deptId) roots.push({ listType: 3, areaOwnerId: dept.deptId })
    return [{ listType: 1, areaOwnerId: userId }, ...roots]
  }

  private chatRoots(userCode: string): AreaRoot[] {
    const views = this.services.chat.db.all<{ thread: string }>(
      'select thread from chat_view where user = ? and member = 1',
      userCode,
    )
    return views.map(({ thread }) => ({ listType: 4, areaOwnerId: thread }))
  }

  // ---- Lists

  list(filter: EntryFilter, page: PageQuery, user: SessionUser) {
    const { listType, parentPkid, fileShowName = '', fileType, own, onlyFiles } = filter
    if (!listType && !parentPkid) return this.search(fileShowName, page, user)
    if (listType === 4 && !parentPkid) {
      const text = fileShowName.trim().toLowerCase()
      const folders = this.entries.list({ where: { place: this.chatRoots(user.userCode).map(toPlace) } })
      return pageOf(
        folders.filter(folder => this.displayName(folder, user).toLowerCase().includes(text)),
        page,
      )
    }
    const place = parentPkid ?? this.rootFor(listType!, user)
    if (parentPkid) {
      const folder = this.entries.get(parentPkid)
      if (!folder || !this.isLive(folder) || !this.canSee(folder, user))
        throw new Refused('该文件夹不存在或您无权查看')
    }
    return this.entries.page(page, {
      ownerId: own ? user.userId : undefined,
      where: { place, fileType, fileShowName: { contains: fileShowName }, sort: onlyFiles ? 1 : undefined },
      order: { sort: 'asc' },
    })
  }

  /** Searches the user's own files in all areas and folders. */
  private search(text: string, page: PageQuery, user: SessionUser) {
    const own = { ownerId: user.userId, where: { fileShowName: { contains: text } } }
    const places = [...this.entries.countBy('place', own).keys()].filter(
      place => !this.chatOf({ place }) && this.isLive({ place }) && this.canSee({ place }, user),
    )
    return this.entries.page(page, { ...own, where: { ...own.where, place: places }, order: { sort: 'asc' } })
  }

  /** Returns all places whose files the user may see: areas, and the folders below. */
  placesOf(user: SessionUser) {
    const places = [...this.changeableRoots(user).map(toPlace), this.rootFor(2, user)]
    for (let above = places; above.length;) {
      above = this.entries.ids({ where: { place: above, sort: 0 } })
      places.push(...above)
    }
    return places
  }

  /** For example "我的文件 / 合同". */
  locationText(entry: Entry, user: SessionUser) {
    const { title } = areaRulesOf(this.areaOf(entry))
    const folder = this.entries.get(parentFolderId(entry.place) ?? '')
    return folder ? `${title} / ${this.displayName(folder, user)}` : title
  }

  /** Returns the content and the file of a search result. */
  describe = (entry: StoredEntry, user: SessionUser) => {
    const by = this.services.people.nameOf(entry.createId)
    return {
      content: [`位置：${this.locationText(entry, user)}`, by && `上传人：${by}`].filter(Boolean).join('\n'),
      file: entry.filePath,
    }
  }

  /** Returns deleted files of all areas that the user may change. */
  listBin(page: PageQuery, user: SessionUser) {
    const bins = {
      where: { place: this.changeableRoots(user).map(root => toPlace({ ...root, isBin: true })) },
    }
    // Leaves out empty bins: if a single one is left, the database can read its files in the order of an index.
    const place = [...this.entries.countBy('place', bins).keys()]
    return this.entries.page(page, { where: { place }, order: { deletedAt: 'desc' } })
  }

  private rootFor = (listType: CloudListType, user: SessionUser) =>
    toPlace({ listType, areaOwnerId: this.areaOwnersFor(user)[listType] })

  // ---- Changes

  /** Returns the place that a request names. Throws if the user may not add files there. */
  resolveDestination(
    { listType, parentPkid, cooperateType = 1, cooperateAuther }: Destination,
    user: SessionUser,
  ) {
    if (parentPkid) {
      const folder = this.findChangeable(parentPkid, user)
      if (!isFolder(folder) || !this.isLive(folder)) throw new Refused('该文件夹不存在或您无权查看')
      return folder.id
    }
    if (listType === 4) {
      if (!cooperateAuther) throw new Refused('请选择会话文件夹')
      return this.findOrCreateChatFolder(user, cooperateType, cooperateAuther).id
    }
    if (!isAllowedInArea(listType, 'add')) throw new Refused('共享文件只能查看和下载')
    if (listType === 3 && !user.dept?.deptId) throw new Refused('您还没有加入部门')
    return this.rootFor(listType, user)
  }

  add(entry: Omit<Entry, 'sort'>, { companyId, userId }: Owner, id?: string) {
    const sort = isFolder(entry) ? 0 : 1
    return this.entries.insert(
      { ...entry, sort },
      { companyId, ownerId: userId, createdAt: this.services.now() },
      id,
    )
  }

  addFolder(fileShowName: string, place: string, user: SessionUser) {
    return this.add({ fileShowName, place, fileType: 'list', filePath: '', fileSize: 0 }, user)
  }

  /** Adds a stored file to the drive. A retry returns the same entry. */
  addFile(file: Omit<Entry, 'sort' | 'place'>, place: string, user: SessionUser) {
    const { filePath } = file
    return (
      this.entries.find({ ownerId: user.userId, where: { place, filePath } }) ??
      this.add({ ...file, place }, user)
    )
  }

  /** Copies a folder by its path, with its content. A retry for the same message returns the same copy. */
  addFolderCopy(path: string, place: string, user: SessionUser, message?: string) {
    const existing =
      message && this.entries.find({ ownerId: user.userId, where: { place, message, fileType: 'list' } })
    return existing || this.copy(folderPath.exec(path)?.[1] ?? '', place, user, { message })
  }

  /** Copies a file or folder. Jobs copy the content of a folder, since there may be thousands of files. */
  copy(
    pkid: string,
    place: string,
    user: SessionUser,
    { message, isApart = false }: { message?: string; isApart?: boolean },
  ) {
    const { companyId, userId } = user
    const options = { companyId, userId, isApart }
    const entry = this.findReadable(pkid, user)
    if (!this.canCopy(entry, options)) throw new Refused('文件内容已不存在')
    // Read before the copy is added, since this may happen inside the copied folder.
    const below = isFolder(entry) ? this.entriesBelow(pkid) : []
    const copy = this.addCopy(entry, options, { place, message, fileShowName: this.displayName(entry, user) })

    const copies = new Map([[pkid, copy.id]])
    for (const { id } of below) copies.set(id, newId())
    const pairs = below.map(({ id, place }): Pair => [id, copies.get(id)!, copies.get(place)!])
    const batches = []
    while (pairs.length) batches.push(JSON.stringify([options, ...pairs.splice(0, copyBatchSize)]))
    this.services.jobQueue.enqueueAll('drive copies', batches)
    return copy
  }

  private entriesBelow(folder: string) {
    const levels = []
    for (let above = [folder]; above.length;) {
      const level = this.entries.pluck(['place', 'sort'], { where: { place: above }, isOldestFirst: true })
      levels.push(level)
      above = level.filter(({ sort }) => !sort).map(({ id }) => id)
    }
    return levels.flat()
  }

  private canCopy({ filePath, mark }: Entry, { isApart }: CopyOptions) {
    return !isApart || (!mark && (!storedName(filePath) || existsSync(this.diskPath(filePath))))
  }

  private addCopy(
    { fileShowName, fileType, filePath, fileSize, mark }: Entry,
    { isApart, ...owner }: CopyOptions,
    own: Pick<Entry, 'place'> & Partial<Entry>,
    id?: string,
  ) {
    const content = isApart && storedName(filePath) ? this.linkContent(filePath) : filePath
    return this.add({ fileShowName, fileType, filePath: content, fileSize, mark, ...own }, owner, id)
  }

  /** Adds a hard link to a stored file, whose content never changes. Each link can be deleted separately. */
  private linkContent(path: string) {
    const name = `/files/${basename(path).replace(/^[0-9a-f]{32}/, randomBytes(16).toString('hex'))}`
    try {
      linkSync(this.diskPath(path), this.diskPath(name))
    } catch {
      // File systems limit the number of hard links, or have none.
      copyFileSync(this.diskPath(path), this.diskPath(name))
    }
    return name
  }

  private diskPath = (path: string) => join(this.services.filesFolder, basename(path))

  rename(pkid: string, fileShowName: string, user: SessionUser) {
    this.entries.change(this.findOwn(pkid, user).id, { fileShowName })
  }

  /** Renames the folder that an earlier submit of this form has created. */
  resubmitFolder(pkid: string, fileShowName: string, user: SessionUser) {
    const folder = this.entries.get(pkid)
    if (folder?.createId !== user.userId || !this.isLive(folder)) throw savedAlready()
    return this.entries.change(pkid, { fileShowName })!
  }

  private findOwn(pkid: string, user: SessionUser) {
    const entry = this.findChangeable(pkid, user)
    if (!isAllowedInArea(this.areaOf(entry), 'change')) throw new Refused('只能修改我的文件')
    return entry
  }

  /** Moves all entries or, if one is refused, none. */
  move(pkids: string[], destination: Destination, user: SessionUser) {
    atomic(this.services.db, () => {
      const place = this.resolveDestination(destination, user)
      const above = new Set<string>()
      for (let at = parentFolderId(place); at; at = parentFolderId(this.entries.get(at)!.place)) above.add(at)
      for (const pkid of pkids) {
        const { id } = this.findOwn(pkid, user)
        if (above.has(id)) throw new Refused('不能移动到自身或其子文件夹')
        this.entries.change(id, { place })
      }
    })
  }

  /** Moves all entries into the bin or, if one is refused, none. */
  delete(pkids: string[], user: SessionUser) {
    const { db, now, jobQueue } = this.services
    atomic(db, () => {
      for (const pkid of pkids) {
        const entry = this.findChangeable(pkid, user)
        if (this.chatOf(entry)) throw new Refused('会话文件夹不能删除')
        // Entries that somebody else has already deleted are skipped.
        const root = this.rootOf(entry)
        if (!root || root.isBin) continue
        const place = toPlace({ ...root, isBin: true })
        this.entries.change(pkid, { place, deletedFrom: entry.place, deletedAt: now() })
        jobQueue.schedule('drive bin', pkid, now() + maxDaysInBin * 24 * 3600_000)
      }
    })
  }

  /**
   * Restores an entry from the bin. If its former folder is gone, it moves to the root of its area, or to the folder
   * of its chat.
   */
  restore(pkid: string, user: SessionUser) {
    const entry = this.findChangeable(pkid, user)
    const root = parseAreaRoot(entry.place)
    if (!root?.isBin) return
    const area = toPlace({ ...root, isBin: false })
    const formerPlace = entry.deletedFrom ?? nowhere
    const formerRoot = this.rootOf({ place: formerPlace })
    const isThere = !!formerRoot && toPlace(formerRoot) === area
    const chatFolder = root.listType === 4 ? this.entries.find({ where: { place: area } }) : undefined
    const place = isThere ? formerPlace : (chatFolder?.id ?? area)
    this.entries.change(pkid, { place, deletedFrom: undefined, deletedAt: undefined })
    this.services.jobQueue.schedule('drive bin', pkid)
  }

  /**
   * Deletes an entry. Its content stays while another entry, a form, a message or a group's avatar uses it. Jobs
   * remove the files of a folder, which may be thousands, after all jobs that still copy them.
   */
  private removeForGood(pkid: string) {
    const entry = this.entries.get(pkid)
    if (!entry) return
    if (isFolder(entry)) this.services.jobQueue.enqueueLast('drive emptying', pkid)
    if (this.isReferenced(entry)) this.entries.change(pkid, { place: nowhere })
    else this.entries.remove(pkid)
    const path = pathOf(entry)
    if (storedName(path) && !this.entries.count({ where: { filePath: [path, path.slice(1)] } }))
      afterCommit(this.services.db, () => rmSync(this.diskPath(path), { force: true }))
  }

  private isReferenced(entry: StoredEntry) {
    const file = storedName(pathOf(entry))
    return (
      !!file &&
      !!this.services.db
        .prepare(
          `select 1 from file_places p join records r on r.id = p.place
              where p.file = ?1 and r.kind not like 'cloud-%' and instr(r.data, ?1)
            union all select 1 from file_places p join chat_message m on m.id = p.place
              where p.file = ?1 and m.revoked = 0 and instr(m.payload, ?1)
            union all select 1 from chat_group where instr(avatar, ?1) limit 1`,
        )
        .get(file)
    )
  }
}

export const driveOf = defineDomain(services => new Drive(services))
