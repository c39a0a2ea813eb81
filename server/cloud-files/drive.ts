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
import { atomic } from '../storage/database'
import { storedName } from '../storage/fileReferences'
import { newId, pageOf, Records, type PageQuery, type Stored } from '../storage/records'
import { defineDomain, type Services } from '../services'
import { parentFolderId, nowhere, toPlace, parseAreaRoot, type AreaRoot } from './places'

/** A file or folder of the drive. Its id is the `pkid`. */
export interface Entry {
  fileShowName: string
  fileNickName?: string
  /** The extension; "list" marks a folder. */
  fileType: string
  /** Where the content lies. Folders have none. */
  filePath: string
  fileSize: number
  /** Folders stand first with 0. */
  sort: 0 | 1
  /**
   * What it lies in, as `places.ts` writes it. What lies in a folder goes with it wherever the folder goes.
   */
  place: string
  /** The message of a chat for which it was listed. */
  message?: string
  /** The place from which it came into the bin, and when. */
  deletedFrom?: string
  deletedAt?: number
  /** Shared, but not to be opened: -1 without a right to operate, 5 without one to view. */
  mark?: -1 | 5
}

export type StoredEntry = Stored<Entry>

type Maker = Pick<SessionUser, 'companyId' | 'userId'>

/** How entries are listed a second time. */
interface Copying extends Maker {
  /** Each with a content of its own, which ends with it. */
  isApart: boolean
}
/** The ids of an entry, of its copy and of what the copy lies in. */
type Pair = [original: string, copy: string, place: string]
/** So many are copied in one turn. */
const copiedAtOnce = 20

const keptDays = 30

export const isFolder = ({ fileType }: Pick<Entry, 'fileType'>) => fileType === 'list'
/** Folders have a path too, which names them: chats know by it that there is something to open. */
const folderPath = /^\/?folders\/(\d+)$/
export const pathOf = (entry: StoredEntry) =>
  isFolder(entry) ? `/folders/${entry.id}` : `/${entry.filePath.replace(/^\//, '')}`

/** Where a request wants something to lie. */
export interface Destination {
  listType: CloudListType
  parentPkid?: string
  /** The chat whose folder it is: 1 with a person, 2 in a group. */
  cooperateType?: 1 | 2
  /** The person's user code or the group's id. */
  cooperateAuther?: string
}

/** What a request wants to see. */
export interface EntryFilter {
  listType?: CloudListType
  parentPkid?: string
  fileShowName?: string
  fileType?: string
  /** Only what the caller has made. */
  own?: boolean
  /** Without folders. */
  onlyFiles?: unknown
}

const missing = () => new Refused('该文件不存在或您无权查看')

/** The files of the company in four areas, and who may do what with them. */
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
      const [copying, ...pairs] = JSON.parse(text) as [Copying, ...Pair[]]
      for (const [original, id, place] of pairs) {
        const entry = this.entries.get(original)
        if (entry && this.canCopy(entry, copying)) this.addCopy(entry, copying, { place }, id)
      }
    })
    services.chat.threads.onRecall.add(message => this.follow(message))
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

  // ---- Who may do what

  /** The top under which something lies, also in its bin. */
  private topOf({ place }: Pick<Entry, 'place'>) {
    for (let folder; (folder = parentFolderId(place));) place = this.entries.get(folder)?.place ?? nowhere
    return parseAreaRoot(place)
  }

  areaOf = (entry: Pick<Entry, 'place'>) => this.topOf(entry)?.listType ?? 1
  isLive = (entry: Pick<Entry, 'place'>) => this.topOf(entry)?.isBin === false

  /** By whom or what the user's areas are named. Visitors share nothing with the company. */
  private ownersFor({ userId, companyId, dept }: SessionUser): Record<CloudListType, string> {
    const company = this.services.people.isColleague(userId, companyId) ? companyId : ''
    return { 1: userId, 2: company, 3: dept?.deptId ?? '', 4: '' }
  }

  private belongs(top: AreaRoot | undefined, user: SessionUser) {
    if (!top?.areaOwnerId) return false
    const { listType, areaOwnerId } = top
    return listType === 4
      ? this.isInChat(areaOwnerId, user.userCode)
      : areaOwnerId === this.ownersFor(user)[listType]
  }

  private isInChat = (thread: string, userCode: string) =>
    thread.startsWith(TYPES.GROUP)
      ? !!this.services.chat.threads.view(userCode, thread)?.member
      : thread.split('|').includes(userCode)

  canSee = (entry: Pick<Entry, 'place'>, user: SessionUser) => this.belongs(this.topOf(entry), user)
  canChange = (entry: Pick<Entry, 'place'>, user: SessionUser) =>
    isAllowedInArea(this.areaOf(entry), 'delete') && this.canSee(entry, user)

  /** 0: may open it. -1, 5: why not. Nothing when there is no such file. */
  accessCode(pkid: string, user: SessionUser) {
    const entry = this.entries.get(pkid)
    if (!entry) return null
    if (entry.mark) return entry.mark
    return this.canSee(entry, user) || this.wasShown(entry, user) ? 0 : 5
  }

  /** Whether a form or message that the user may read has the file. */
  private wasShown(entry: StoredEntry, user: SessionUser) {
    const places = this.services.db
      .prepare('select place from file_places where file = ?')
      .all(storedName(pathOf(entry))) as { place: string }[]
    return places.some(({ place }) => this.services.access.canRead(place, user))
  }

  private readable(pkid: string, user: SessionUser) {
    const entry = this.entries.get(pkid)
    if (!entry || this.accessCode(pkid, user) !== 0) throw missing()
    return entry
  }

  private changeable(pkid: string, user: SessionUser) {
    const entry = this.entries.get(pkid)
    if (!entry || !this.canSee(entry, user)) throw missing()
    if (!this.canChange(entry, user)) throw new Refused('共享文件只能查看和下载')
    return entry
  }

  /** The chat whose folder it is. */
  private chatOf({ place }: Pick<Entry, 'place'>) {
    const top = parseAreaRoot(place)
    return top?.listType === 4 && !top.isBin ? top.areaOwnerId : undefined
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

  /** The one folder of a chat, made when it is first needed. */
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

  /** Refuses what belongs to a message that was recalled meanwhile. */
  checkNotRecalled(ID?: string) {
    if (ID && this.services.chat.threads.byId(ID)?.revoked) throw new Refused('消息已撤回')
  }

  /** With a recalled message goes what was listed for it, also from the bin, unless a later one there shows it. */
  private follow({ id, thread, seq }: MessageRow) {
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

  /** A chat's folder is called after the group, or for each of two people after the other. */
  displayName(entry: Entry, { userCode }: SessionUser) {
    const thread = this.chatOf(entry)
    if (!thread) return entry.fileShowName
    const { threads, profiles } = this.services.chat
    const other = thread.split('|').find(code => code !== userCode) ?? userCode
    return threads.group(thread)?.name ?? profiles.of(other).nick
  }

  /** The tops of the areas that the user may change. */
  private ownTops({ userId, userCode, dept }: SessionUser): AreaRoot[] {
    const tops = this.chatTops(userCode)
    if (dept?.deptId) tops.push({ listType: 3, areaOwnerId: dept.deptId })
    return [{ listType: 1, areaOwnerId: userId }, ...tops]
  }

  private chatTops(userCode: string): AreaRoot[] {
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
      const folders = this.entries.list({ where: { place: this.chatTops(user.userCode).map(toPlace) } })
      return pageOf(
        folders.filter(folder => this.displayName(folder, user).toLowerCase().includes(text)),
        page,
      )
    }
    const place = parentPkid ?? this.topFor(listType!, user)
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

  /** The user's own files from all areas and folders. */
  private search(text: string, page: PageQuery, user: SessionUser) {
    const own = { ownerId: user.userId, where: { fileShowName: { contains: text } } }
    const places = [...this.entries.countBy('place', own).keys()].filter(
      place => !this.chatOf({ place }) && this.isLive({ place }) && this.canSee({ place }, user),
    )
    return this.entries.page(page, { ...own, where: { ...own.where, place: places }, order: { sort: 'asc' } })
  }

  /** All places whose files the user sees: the tops of the areas, and the folders below them. */
  placesOf(user: SessionUser) {
    const places = [...this.ownTops(user).map(toPlace), this.topFor(2, user)]
    for (let above = places; above.length;) {
      above = this.entries.ids({ where: { place: above, sort: 0 } })
      places.push(...above)
    }
    return places
  }

  /** "我的文件 / 合同" */
  locationText(entry: Entry, user: SessionUser) {
    const { title } = areaRulesOf(this.areaOf(entry))
    const folder = this.entries.get(parentFolderId(entry.place) ?? '')
    return folder ? `${title} / ${this.displayName(folder, user)}` : title
  }

  /** For questions. */
  describe = (entry: StoredEntry, user: SessionUser) => {
    const by = this.services.people.nameOf(entry.createId)
    return {
      content: [`位置：${this.locationText(entry, user)}`, by && `上传人：${by}`].filter(Boolean).join('\n'),
      file: entry.filePath,
    }
  }

  /** What was deleted in the areas that the user may change. */
  listBin(page: PageQuery, user: SessionUser) {
    const bins = { where: { place: this.ownTops(user).map(top => toPlace({ ...top, isBin: true })) } }
    // Most chats have none, and what lies in a single bin comes in its order.
    const place = [...this.entries.countBy('place', bins).keys()]
    return this.entries.page(page, { where: { place }, order: { deletedAt: 'desc' } })
  }

  private topFor = (listType: CloudListType, user: SessionUser) =>
    toPlace({ listType, areaOwnerId: this.ownersFor(user)[listType] })

  // ---- Changes

  /** The place that a request names, if the user may put something there. */
  resolveDestination(
    { listType, parentPkid, cooperateType = 1, cooperateAuther }: Destination,
    user: SessionUser,
  ) {
    if (parentPkid) {
      const folder = this.changeable(parentPkid, user)
      if (!isFolder(folder) || !this.isLive(folder)) throw new Refused('该文件夹不存在或您无权查看')
      return folder.id
    }
    if (listType === 4) {
      if (!cooperateAuther) throw new Refused('请选择会话文件夹')
      return this.findOrCreateChatFolder(user, cooperateType, cooperateAuther).id
    }
    if (!isAllowedInArea(listType, 'add')) throw new Refused('共享文件只能查看和下载')
    if (listType === 3 && !user.dept?.deptId) throw new Refused('您还没有加入部门')
    return this.topFor(listType, user)
  }

  add(entry: Omit<Entry, 'sort'>, { companyId, userId }: Maker, id?: string) {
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

  /** Lists a stored file. Asked again after the answer was lost, it is the same entry. */
  addFile(file: Omit<Entry, 'sort' | 'place'>, place: string, user: SessionUser) {
    const { filePath } = file
    return (
      this.entries.find({ ownerId: user.userId, where: { place, filePath } }) ??
      this.add({ ...file, place }, user)
    )
  }

  /** Lists a folder, known by its path, a second time with all it holds; for the same message once. */
  addFolderCopy(path: string, place: string, user: SessionUser, message?: string) {
    const known =
      message && this.entries.find({ ownerId: user.userId, where: { place, message, fileType: 'list' } })
    return known || this.copy(folderPath.exec(path)?.[1] ?? '', place, user, { message })
  }

  /**
   * Lists a file or a folder a second time. What lies in a folder by now follows between the requests of others:
   * there may be thousands.
   */
  copy(
    pkid: string,
    place: string,
    user: SessionUser,
    { message, isApart = false }: { message?: string; isApart?: boolean },
  ) {
    const { companyId, userId } = user
    const copying = { companyId, userId, isApart }
    const entry = this.readable(pkid, user)
    if (!this.canCopy(entry, copying)) throw new Refused('文件内容已不存在')
    // Before the copy stands: it may lie in the folder itself.
    const below = isFolder(entry) ? this.below(pkid) : []
    const copy = this.addCopy(entry, copying, { place, message, fileShowName: this.displayName(entry, user) })

    const copies = new Map([[pkid, copy.id]])
    for (const { id } of below) copies.set(id, newId())
    const pairs = below.map(({ id, place }): Pair => [id, copies.get(id)!, copies.get(place)!])
    const turns = []
    while (pairs.length) turns.push(JSON.stringify([copying, ...pairs.splice(0, copiedAtOnce)]))
    this.services.jobQueue.enqueueAll('drive copies', turns)
    return copy
  }

  /** All that lies in a folder and the folders below it. */
  private below(folder: string) {
    const levels = []
    for (let above = [folder]; above.length;) {
      const level = this.entries.pluck(['place', 'sort'], { where: { place: above }, isOldestFirst: true })
      levels.push(level)
      above = level.filter(({ sort }) => !sort).map(({ id }) => id)
    }
    return levels.flat()
  }

  private canCopy({ filePath, mark }: Entry, { isApart }: Copying) {
    return !isApart || (!mark && (!storedName(filePath) || existsSync(this.fileAt(filePath))))
  }

  private addCopy(
    { fileShowName, fileType, filePath, fileSize, mark }: Entry,
    { isApart, ...maker }: Copying,
    own: Pick<Entry, 'place'> & Partial<Entry>,
    id?: string,
  ) {
    const content = isApart && storedName(filePath) ? this.nameAgain(filePath) : filePath
    return this.add({ fileShowName, fileType, filePath: content, fileSize, mark, ...own }, maker, id)
  }

  /** Gives a stored content, which never changes, a second name: each ends by itself. */
  private nameAgain(path: string) {
    const name = `/files/${basename(path).replace(/^[0-9a-f]{32}/, randomBytes(16).toString('hex'))}`
    try {
      linkSync(this.fileAt(path), this.fileAt(name))
    } catch {
      // Disks know some ten thousand names for a content, or only one.
      copyFileSync(this.fileAt(path), this.fileAt(name))
    }
    return name
  }

  private fileAt = (path: string) => join(this.services.filesFolder, basename(path))

  rename(pkid: string, fileShowName: string, user: SessionUser) {
    this.entries.change(this.ownEntry(pkid, user).id, { fileShowName })
  }

  /** A new folder whose name was changed because the answer got lost. */
  resubmitFolder(pkid: string, fileShowName: string, user: SessionUser) {
    const folder = this.entries.get(pkid)
    if (folder?.createId !== user.userId || !this.isLive(folder)) throw savedAlready()
    return this.entries.change(pkid, { fileShowName })!
  }

  private ownEntry(pkid: string, user: SessionUser) {
    const entry = this.changeable(pkid, user)
    if (!isAllowedInArea(this.areaOf(entry), 'change')) throw new Refused('只能修改我的文件')
    return entry
  }

  /** All of them are moved, or none. */
  move(pkids: string[], destination: Destination, user: SessionUser) {
    atomic(this.services.db, () => {
      const place = this.resolveDestination(destination, user)
      const above = new Set<string>()
      for (let at = parentFolderId(place); at; at = parentFolderId(this.entries.get(at)!.place)) above.add(at)
      for (const pkid of pkids) {
        const { id } = this.ownEntry(pkid, user)
        if (above.has(id)) throw new Refused('不能移动到自身或其子文件夹')
        this.entries.change(id, { place })
      }
    })
  }

  /** All of them go into the bin, or none. */
  delete(pkids: string[], user: SessionUser) {
    const { db, now, jobQueue } = this.services
    atomic(db, () => {
      for (const pkid of pkids) {
        const entry = this.changeable(pkid, user)
        if (this.chatOf(entry)) throw new Refused('会话文件夹不能删除')
        // Someone else was faster.
        const top = this.topOf(entry)
        if (!top || top.isBin) continue
        const place = toPlace({ ...top, isBin: true })
        this.entries.change(pkid, { place, deletedFrom: entry.place, deletedAt: now() })
        jobQueue.schedule('drive bin', pkid, now() + keptDays * 24 * 3600_000)
      }
    })
  }

  /** Back to where it lay; if that is gone, to the top of its area, in a chat to its folder. */
  restore(pkid: string, user: SessionUser) {
    const entry = this.changeable(pkid, user)
    const top = parseAreaRoot(entry.place)
    if (!top?.isBin) return
    const area = toPlace({ ...top, isBin: false })
    const from = entry.deletedFrom ?? nowhere
    const topFrom = this.topOf({ place: from })
    const isThere = !!topFrom && toPlace(topFrom) === area
    const chatFolder = top.listType === 4 ? this.entries.find({ where: { place: area } }) : undefined
    const place = isThere ? from : (chatFolder?.id ?? area)
    this.entries.change(pkid, { place, deletedFrom: undefined, deletedAt: undefined })
    this.services.jobQueue.schedule('drive bin', pkid)
  }

  /**
   * The content stays as long as a form or a message has it; so does its entry, by which they open it. What lies in
   * a folder follows by itself, since there may be thousands: behind the copies that are still made of it, or in it.
   */
  private removeForGood(pkid: string) {
    const entry = this.entries.get(pkid)
    if (!entry) return
    if (isFolder(entry)) this.services.jobQueue.enqueueLast('drive emptying', pkid)
    if (this.isNeeded(entry)) this.entries.change(pkid, { place: nowhere })
    else this.entries.remove(pkid)
    const path = pathOf(entry)
    if (storedName(path) && !this.entries.count({ where: { filePath: [path, path.slice(1)] } }))
      rmSync(this.fileAt(path), { force: true })
  }

  private isNeeded(entry: StoredEntry) {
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
