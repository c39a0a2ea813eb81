import { randomBytes } from 'node:crypto'
import { constants, rmSync } from 'node:fs'
import { copyFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { TYPES } from '../../src/chat/client/types'
import type { CloudListType } from '../../src/api/records/cloud'
import type { SessionUser } from '../../src/api/records/session'
import { Refused } from '../answers'
import type { MessageRow } from '../chat/database'
import { reachable } from '../chat/sending'
import { groupThread, threadOf } from '../chat/threads'
import { atomic } from '../database'
import { storedName } from '../filePlaces'
import { pageOf, Records, type PageQuery, type Stored } from '../records'
import { domain, type Services } from '../services'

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
   * What it lies in: a folder's id, or the top of an area as `top` writes it. What lies in a folder goes
   * with it wherever the folder goes.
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

/** An area as its people share it: each person, department and chat has one of its own. */
const top = (listType: CloudListType, whose: string) => `${listType}:${whose}`
const bin = (top: string) => `bin ${top}`
const withoutBin = (place: string) => place.replace(/^bin /, '')
const isTop = (place: string) => place.includes(':')
/** Off the bin, but a form or a message still shows it. */
const nowhere = ''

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
      texts: ({ fileShowName, sort, mark }) => (sort && !mark ? [fileShowName] : []),
    })
    services.agenda.on('drive bin', id => {
      if (this.entries.get(id)?.place.startsWith('bin ')) this.removeForGood(id)
    })
    services.agenda.on('drive removal', id => this.removeForGood(id))
    services.chat.threads.onRecall.add(message => this.follow(message))
  }

  // ---- Who may do what

  /** The top under which something lies, also in its bin. */
  private topOf({ place }: Pick<Entry, 'place'>) {
    while (place && !isTop(place)) place = this.entries.get(place)?.place ?? nowhere
    return place
  }

  areaOf = (entry: Pick<Entry, 'place'>) => (Number(withoutBin(this.topOf(entry))[0]) || 1) as CloudListType
  isLive = (entry: Pick<Entry, 'place'>) => /^\d/.test(this.topOf(entry))

  /** By whom or what the user's areas are named. Visitors share nothing with the company. */
  private ownersFor({ userId, companyId, dept }: SessionUser): Record<CloudListType, string> {
    const company = this.services.people.isColleague(userId, companyId) ? companyId : ''
    return { 1: userId, 2: company, 3: dept?.deptId ?? '', 4: '' }
  }

  private belongs(place: string, user: SessionUser) {
    const [listType, whose] = [withoutBin(place)[0], withoutBin(place).slice(2)]
    if (listType === '4') return this.isInChat(whose, user.userCode)
    return !!whose && whose === this.ownersFor(user)[Number(listType) as CloudListType]
  }

  private isInChat = (thread: string, userCode: string) =>
    thread.startsWith(TYPES.GROUP)
      ? !!this.services.chat.threads.view(userCode, thread)?.member
      : thread.split('|').includes(userCode)

  canSee = (entry: Pick<Entry, 'place'>, user: SessionUser) => this.belongs(this.topOf(entry), user)
  canChange = (entry: Pick<Entry, 'place'>, user: SessionUser) =>
    this.areaOf(entry) !== 2 && this.canSee(entry, user)

  /** 0: may open it. -1, 5: why not. Nothing when there is no such file. */
  rightOn(pkid: string, user: SessionUser) {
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
    if (!entry || this.rightOn(pkid, user) !== 0) throw missing()
    return entry
  }

  private changeable(pkid: string, user: SessionUser) {
    const entry = this.entries.get(pkid)
    if (!entry || !this.canSee(entry, user)) throw missing()
    if (!this.canChange(entry, user)) throw new Refused('共享文件只能查看和下载')
    return entry
  }

  private isOfChat = ({ place }: Pick<Entry, 'place'>) => place.startsWith('4:')

  // ---- Chats

  private threadOf(user: SessionUser, cooperateType: 1 | 2, target: string) {
    return cooperateType === 2 ? groupThread(target) : threadOf(user.userCode, TYPES.C2C + target)
  }

  findChatFolder(user: SessionUser, cooperateType: 1 | 2, target: string) {
    const thread = this.threadOf(user, cooperateType, target)
    return this.isInChat(thread, user.userCode)
      ? this.entries.find({ where: { place: top(4, thread) } })
      : undefined
  }

  /** The one folder of a chat, made when it is first needed. */
  chatFolder(user: SessionUser, cooperateType: 1 | 2, target: string) {
    const { chat } = this.services
    const thread = this.threadOf(user, cooperateType, target)
    if (cooperateType === 2) chat.threads.memberView(user.userCode, thread)
    else reachable(chat, user.userCode, target)
    return this.findChatFolder(user, cooperateType, target) ?? this.addFolder('', top(4, thread), user)
  }

  /** Refuses what belongs to a message that was recalled meanwhile. */
  checkMessage(ID?: string) {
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
  nameFor(entry: Entry, { userCode }: SessionUser) {
    if (!this.isOfChat(entry)) return entry.fileShowName
    const { threads, profiles } = this.services.chat
    const thread = entry.place.slice('4:'.length)
    const other = thread.split('|').find(code => code !== userCode) ?? userCode
    return threads.group(thread)?.name ?? profiles.of(other).nick
  }

  /** The tops of the areas that the user may change. */
  private ownTops({ userId, userCode, dept }: SessionUser) {
    const tops = this.chatTops(userCode)
    if (dept?.deptId) tops.push(top(3, dept.deptId))
    return [top(1, userId), ...tops]
  }

  private chatTops(userCode: string) {
    const views = this.services.chat.db.all<{ thread: string }>(
      'select thread from chat_view where user = ? and member = 1',
      userCode,
    )
    return views.map(({ thread }) => top(4, thread))
  }

  // ---- Lists

  list(filter: EntryFilter, page: PageQuery, user: SessionUser) {
    const { listType, parentPkid, fileShowName = '', fileType, own } = filter
    if (!listType && !parentPkid) return this.search(fileShowName, page, user)
    if (listType === 4 && !parentPkid) {
      const text = fileShowName.trim().toLowerCase()
      const folders = this.entries.list({ where: { place: this.chatTops(user.userCode) } })
      return pageOf(
        folders.filter(folder => this.nameFor(folder, user).toLowerCase().includes(text)),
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
      owner: own ? user.userId : undefined,
      where: { place, fileType, fileShowName: { contains: fileShowName } },
      order: { sort: 'asc' },
    })
  }

  /** The user's own files from all areas and folders. */
  private search(text: string, page: PageQuery, user: SessionUser) {
    const own = { owner: user.userId, where: { fileShowName: { contains: text } } }
    const places = [...this.entries.countBy('place', own).keys()].filter(
      place => !this.isOfChat({ place }) && this.isLive({ place }) && this.canSee({ place }, user),
    )
    return this.entries.page(page, { ...own, where: { ...own.where, place: places }, order: { sort: 'asc' } })
  }

  /** All places whose files the user sees: the tops of the areas, and the folders below them. */
  placesOf(user: SessionUser) {
    const places = [...this.ownTops(user), this.topFor(2, user)]
    for (let above = places; above.length;) {
      above = this.entries.ids({ where: { place: above, sort: 0 } })
      places.push(...above)
    }
    return places
  }

  /** For questions. */
  describe = (entry: StoredEntry, user: SessionUser) => {
    const area = ['', '我的文件', '共享文件', '部门文件', '协作文件'][this.areaOf(entry)]
    const folder = isTop(entry.place) ? undefined : this.entries.get(entry.place)
    const place = folder ? `${area} / ${this.nameFor(folder, user)}` : area
    const by = this.services.people.user(entry.createId)?.nickName
    return {
      content: [`位置：${place}`, by && `上传人：${by}`].filter(Boolean).join('\n'),
      file: entry.filePath,
    }
  }

  /** What was deleted in the areas that the user may change. */
  binned(page: PageQuery, user: SessionUser) {
    const bins = { where: { place: this.ownTops(user).map(bin) } }
    // Most chats have none, and what lies in a single bin comes in its order.
    const place = [...this.entries.countBy('place', bins).keys()]
    return this.entries.page(page, { where: { place }, order: { deletedAt: 'desc' } })
  }

  private topFor = (listType: CloudListType, user: SessionUser) =>
    top(listType, this.ownersFor(user)[listType])

  // ---- Changes

  /** The place that a request names, if the user may put something there. */
  placeFor({ listType, parentPkid, cooperateType = 1, cooperateAuther }: Destination, user: SessionUser) {
    if (parentPkid) {
      const folder = this.changeable(parentPkid, user)
      if (!isFolder(folder) || !this.isLive(folder)) throw new Refused('该文件夹不存在或您无权查看')
      return folder.id
    }
    if (listType === 4) {
      if (!cooperateAuther) throw new Refused('请选择会话文件夹')
      return this.chatFolder(user, cooperateType, cooperateAuther).id
    }
    if (listType === 2) throw new Refused('共享文件只能查看和下载')
    if (listType === 3 && !user.dept?.deptId) throw new Refused('您还没有加入部门')
    return this.topFor(listType, user)
  }

  add(entry: Omit<Entry, 'sort'>, { companyId, userId }: Pick<SessionUser, 'companyId' | 'userId'>) {
    const sort = isFolder(entry) ? 0 : 1
    return this.entries.insert(
      { ...entry, sort },
      { company: companyId, owner: userId, at: this.services.now() },
    )
  }

  addFolder(fileShowName: string, place: string, user: SessionUser) {
    return this.add({ fileShowName, place, fileType: 'list', filePath: '', fileSize: 0 }, user)
  }

  /** Lists a stored file. Asked again after the answer was lost, it is the same entry. */
  addStored(file: Omit<Entry, 'sort' | 'place'>, place: string, user: SessionUser) {
    const { filePath } = file
    return (
      this.entries.find({ owner: user.userId, where: { place, filePath } }) ??
      this.add({ ...file, place }, user)
    )
  }

  /** Lists a folder, known by its path, a second time with all it holds. */
  addFolderAgain(path: string, place: string, user: SessionUser, message?: string) {
    const folder = this.readable(folderPath.exec(path)?.[1] ?? '', user)
    return this.addAll(this.treeOf(folder), place, user, message)
  }

  /** A file or a folder with all it holds, each with a content of its own, for `addAll`. */
  async copiesOf(pkid: string, user: SessionUser) {
    const tree = this.treeOf(this.readable(pkid, user)).filter(({ mark }) => !mark)
    const copies: StoredEntry[] = []
    for (const entry of tree) copies.push({ ...entry, filePath: await this.copyContent(entry.filePath) })
    return copies
  }

  private async copyContent(path: string) {
    if (!storedName(path)) return path
    const name = basename(path).replace(/^[0-9a-f]{32}/, randomBytes(16).toString('hex'))
    const { files } = this.services
    await copyFile(join(files, basename(path)), join(files, name), constants.COPYFILE_FICLONE).catch(() => {
      throw new Refused('文件内容已不存在')
    })
    return `/files/${name}`
  }

  /** An entry and all below it, each behind what it lies in. */
  private treeOf(entry: StoredEntry): StoredEntry[] {
    const below = isFolder(entry) ? this.entries.list({ where: { place: entry.id }, oldestFirst: true }) : []
    return [entry, ...below.flatMap(each => this.treeOf(each))]
  }

  addAll([first, ...below]: StoredEntry[], place: string, user: SessionUser, message?: string) {
    return atomic(this.services.db, () => {
      const places = new Map<string, string>()
      const addTo = (entry: StoredEntry, to: string, own: Partial<Entry> = {}) => {
        const { fileShowName, fileType, filePath, fileSize, mark } = entry
        const added = this.add({ fileShowName, fileType, filePath, fileSize, mark, place: to, ...own }, user)
        places.set(entry.id, added.id)
        return added
      }
      const copy = addTo(first, place, { fileShowName: this.nameFor(first, user), message })
      for (const entry of below) addTo(entry, places.get(entry.place)!)
      return copy
    })
  }

  rename(pkid: string, fileShowName: string, user: SessionUser) {
    this.entries.change(this.ownEntry(pkid, user).id, { fileShowName })
  }

  private ownEntry(pkid: string, user: SessionUser) {
    const entry = this.changeable(pkid, user)
    if (this.areaOf(entry) !== 1) throw new Refused('只能修改我的文件')
    return entry
  }

  /** All of them are moved, or none. */
  move(pkids: string[], destination: Destination, user: SessionUser) {
    atomic(this.services.db, () => {
      const place = this.placeFor(destination, user)
      const above = new Set<string>()
      for (let at = place; at && !isTop(at); at = this.entries.get(at)!.place) above.add(at)
      for (const pkid of pkids) {
        const { id } = this.ownEntry(pkid, user)
        if (above.has(id)) throw new Refused('不能移动到自身或其子文件夹')
        this.entries.change(id, { place })
      }
    })
  }

  /** All of them go into the bin, or none. */
  delete(pkids: string[], user: SessionUser) {
    const { db, now, agenda } = this.services
    atomic(db, () => {
      for (const pkid of pkids) {
        const entry = this.changeable(pkid, user)
        if (this.isOfChat(entry)) throw new Refused('会话文件夹不能删除')
        // Someone else was faster.
        if (!this.isLive(entry)) continue
        const place = bin(this.topOf(entry))
        this.entries.change(pkid, { place, deletedFrom: entry.place, deletedAt: now() })
        agenda.set('drive bin', pkid, now() + keptDays * 24 * 3600_000)
      }
    })
  }

  /** Back to where it lay; if that is gone, to the top of its area, in a chat to its folder. */
  restore(pkid: string, user: SessionUser) {
    const entry = this.changeable(pkid, user)
    if (!entry.place.startsWith('bin ')) return
    const area = withoutBin(entry.place)
    const from = entry.deletedFrom ?? ''
    const folder = isTop(from) ? undefined : this.entries.get(from)
    const isThere = from === area || (folder && this.topOf(folder) === area)
    const chatFolder =
      this.isOfChat({ ...entry, place: area }) && this.entries.find({ where: { place: area } })
    const place = isThere ? from : chatFolder ? chatFolder.id : area
    this.entries.change(pkid, { place, deletedFrom: undefined, deletedAt: undefined })
    this.services.agenda.set('drive bin', pkid)
  }

  /**
   * The content stays as long as a form or a message has it; so does its entry, by which they open it. What lies in
   * a folder follows by itself, since there may be thousands.
   */
  private removeForGood(pkid: string) {
    const entry = this.entries.get(pkid)
    if (!entry) return
    if (isFolder(entry))
      this.services.agenda.forEach('drive removal', this.entries.ids({ where: { place: pkid } }))
    if (this.isNeeded(entry)) this.entries.change(pkid, { place: nowhere })
    else this.entries.remove(pkid)
    const path = pathOf(entry)
    if (storedName(path) && !this.entries.count({ where: { filePath: [path, path.slice(1)] } }))
      rmSync(join(this.services.files, basename(path)), { force: true })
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

export const driveOf = domain(services => new Drive(services))
