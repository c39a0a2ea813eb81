import { createHash } from 'node:crypto'
import { administrator } from '../../src/api/records/chat'
import { parseUserCode } from '../../src/app/people/organization'
import {
  TYPES,
  type Group,
  type GroupMember,
  type GroupProfile,
  type GroupRole,
  type GroupTipPayload,
  type RemindType,
} from '../../src/chat/client/types'
import type { JobQueue } from '../storage/jobQueue'
import { newId } from '../storage/records'
import type { ChatDatabase, GroupRow, ViewRow } from './database'
import type { Phones } from './phones'
import type { Profiles } from './profiles'
import { notAllowed, notFound } from './refusals'
import { groupProfile, groupThread, type Threads } from './threads'

/** The `operationType` of a tip, a line in the group itself. */
const happened = { joined: 1, left: 2, removed: 3, changed: 6 } as const
/** The `operationType` of a notice in a person's system conversation. */
const news = { removed: 4, dissolved: 5 }

/** Of thousands who join or leave, a tip names as many as phones show. */
const namedInTip = 5

type Fields = Partial<Pick<GroupProfile, 'name' | 'avatar' | 'introduction' | 'notification'>>

/** Groups, who belongs to them and who may change them. */
export class Groups {
  constructor(
    private readonly db: ChatDatabase,
    private readonly threads: Threads,
    private readonly profiles: Profiles,
    private readonly phones: Phones,
    private readonly jobQueue: JobQueue,
    private readonly now: () => number,
  ) {
    jobQueue.on('group dissolved', subject => {
      const [groupID, user] = JSON.parse(subject) as [string, string]
      const group = this.threads.group(groupThread(groupID))!
      this.notice(user, news.dissolved, group.owner, group)
    })
    jobQueue.on('group left', subject => {
      const [groupID, user, operator] = JSON.parse(subject) as [string, string, string]
      this.notice(user, news.removed, operator, this.threads.group(groupThread(groupID))!)
    })
  }

  list(user: string): Group[] {
    return this.db
      .all<ViewRow>(
        `select * from chat_view where user = ? and member = 1 and thread >= 'GROUP' and thread < 'GROUQ'
          order by joined`,
        user,
      )
      .map(view => this.groupOf(view))
  }

  get(user: string, groupID: string) {
    return this.groupOf(this.threads.requireMember(user, groupThread(groupID)))
  }

  private groupOf(view: ViewRow): Group {
    const group = this.threads.group(view.thread)!
    return {
      ...groupProfile(group),
      selfInfo: {
        role: roleOf(view.user, group),
        messageRemindType: view.remind as RemindType,
        nameCard: view.name_card,
      },
    }
  }

  /** The same request twice makes one group. Changed after its answer was lost, it changes the group. */
  create(
    user: string,
    {
      groupID,
      name,
      type,
      memberIDs,
      ...fields
    }: Fields & { groupID: string; type: string; memberIDs: string[] },
    at = this.now(),
  ) {
    const thread = groupThread(groupID)
    const known = this.threads.group(thread)
    if (known && (known.owner !== user || known.dissolved)) throw notAllowed('群聊已存在')
    const wish = createHash('sha256')
      .update(JSON.stringify([name, fields, memberIDs]))
      .digest('base64url')
    // Others may have renamed or left it since: a phone that asks once more for want of an answer undoes nothing.
    if (known?.wish === wish) return this.get(user, groupID)
    if (known) return this.renew(user, groupID, { name, ...fields }, memberIDs, wish)
    checkName(name)
    const others = this.profiles.present(memberIDs).filter(id => id !== user)
    this.db.atomic(() => {
      this.db.insert('chat_group', {
        id: groupID,
        name: name ?? '',
        type,
        owner: user,
        created_at: Math.floor(at / 1000),
        avatar: fields.avatar ?? '',
        introduction: fields.introduction ?? '',
        wish,
      })
      this.db.insert('chat_thread', { id: thread, kind: TYPES.GROUP, changed: this.db.step() })
      this.join(thread, [user, ...others], at)
      this.tip(groupID, user, happened.joined, others, { at })
    })
    return this.get(user, groupID)
  }

  private renew(user: string, groupID: string, fields: Fields, memberIDs: string[], wish: string) {
    const members = this.threads.members(groupThread(groupID))
    // Whoever was there from the beginning has joined within so many milliseconds: others have brought the rest.
    const first = members.find(member => member.user === user)!.joined + members.length
    const unwanted = members.filter(
      ({ user: id, joined }) => joined < first && ![user, ...memberIDs].includes(id),
    )
    this.update(user, groupID, fields)
    this.db.update('chat_group', { wish }, { id: groupID })
    this.remove(
      user,
      groupID,
      unwanted.map(member => member.user),
    )
    return this.add(user, groupID, memberIDs).group
  }

  /**
   * New members see what is said from now on, and nothing from before. The group stands in their lists already: the
   * tip that follows need not write thousands of them a second time.
   */
  private join(thread: string, users: string[], at: number) {
    this.db.run(
      `insert into chat_view (user, thread, conversation, shown, joined, from_seq, read_seq, changed)
        select users.value, thread.id, thread.id, 1, ? + users.key, last_seq, last_seq, ?
          from chat_thread as thread cross join json_each(?) as users
          where thread.id = ?
        on conflict (user, thread) do update set member = 1, shown = 1, joined = excluded.joined, name_card = '',
          from_seq = excluded.from_seq, read_seq = excluded.read_seq, remind = 'notify', changed = excluded.changed`,
      at,
      this.db.step(),
      JSON.stringify(users),
      thread,
    )
    this.count(thread)
  }

  private count(thread: string) {
    this.db.run(
      `update chat_group set members = (select count(*) from chat_view where thread = ? and member = 1)
        where id = ?`,
      thread,
      thread.slice(TYPES.GROUP.length),
    )
  }

  add(user: string, groupID: string, userIDs: string[]) {
    const thread = groupThread(groupID)
    this.threads.requireMember(user, thread)
    const members = this.membersOf(thread)
    const added = this.profiles.present(userIDs).filter(id => !members.has(id))
    if (added.length) {
      this.db.atomic(() => {
        this.join(thread, added, this.now())
        this.tip(groupID, user, happened.joined, added)
      })
    }
    return { successUserIDList: added, group: this.get(user, groupID) }
  }

  remove(user: string, groupID: string, userIDs: string[]) {
    const group = this.owned(user, groupID)
    if (userIDs.includes(user)) throw notAllowed('群主不能移除自己')
    const members = this.membersOf(groupThread(groupID))
    const removed = userIDs.filter(id => members.has(id))
    if (!removed.length) return
    this.leave(group, removed)
    this.takeOverPins(groupID, removed)
    this.tip(groupID, user, happened.removed, removed)
    this.jobQueue.enqueueAll(
      'group left',
      removed.map(id => JSON.stringify([groupID, id, user])),
    )
  }

  private membersOf = (thread: string) => new Set(this.threads.memberIDs(thread))

  quit(user: string, groupID: string) {
    if (this.threads.group(groupThread(groupID))?.owner === user) throw notAllowed('请先转让群主~')
    this.goOnWithout(user, groupID)
  }

  /** Someone is gone for good. An owner's group goes to whoever joined first after them. */
  goOnWithout(user: string, groupID: string) {
    const thread = groupThread(groupID)
    const group = this.threads.group(thread)
    if (!group || !this.threads.view(user, thread)?.member) return
    this.leave(group, [user])
    const [heir] = this.threads.members(thread)
    if (!heir) return this.db.update('chat_group', { dissolved: 1 }, { id: groupID })
    this.tip(groupID, user, happened.left, [user])
    if (group.owner === user) this.handOver(groupID, user, heir.user)
    this.takeOverPins(groupID, [user])
  }

  /** What people have pinned stands until they take it back. Once they have left, the owner can. */
  private takeOverPins(groupID: string, leavers: string[]) {
    const thread = groupThread(groupID)
    const owner = this.profiles.of(this.threads.group(thread)!.owner)
    this.db.run(
      `update chat_pin set user_id = ?, name = ?
        where thread = ? and user_id in (select value from json_each(?))`,
      parseUserCode(owner.userID).userId,
      owner.nick,
      thread,
      JSON.stringify(leavers.map(leaver => parseUserCode(leaver).userId)),
    )
  }

  dissolve(user: string, groupID: string) {
    const group = this.threads.group(groupThread(groupID))
    if (!group) throw notFound('群聊不存在')
    if (group.owner !== user) throw notAllowed('只有群主可以解散群聊')
    if (group.dissolved) return
    const members = this.threads.memberIDs(groupThread(groupID))
    this.db.update('chat_group', { dissolved: 1 }, { id: groupID })
    this.leave(group, members)
    const others = members.filter(id => id !== user)
    this.jobQueue.enqueueAll(
      'group dissolved',
      others.map(id => JSON.stringify([groupID, id])),
    )
  }

  private leave({ id }: GroupRow, users: string[]) {
    const thread = groupThread(id)
    this.db.atomic(() => {
      const leavers = JSON.stringify(users)
      const isLeaver = 'thread = ? and user in (select value from json_each(?))'
      this.db.run(
        `update chat_view set member = 0, shown = 0, pinned = 0, unread = 0, changed = ? where ${isLeaver}`,
        this.db.step(),
        thread,
        leavers,
      )
      this.db.run(`delete from chat_mention where ${isLeaver}`, thread, leavers)
      this.count(thread)
    })
    for (const user of users) this.phones.tell(user, { event: 'conversationRemoved', conversationID: thread })
  }

  /** Every member may change the name, all else is the owner's. With `quiet` the group hears nothing of it. */
  update(user: string, groupID: string, fields: Fields, { quiet = false } = {}) {
    const thread = groupThread(groupID)
    this.threads.requireMember(user, thread)
    const isOwnersMatter = Object.entries(fields).some(
      ([key, value]) => key !== 'name' && value !== undefined,
    )
    if (isOwnersMatter) this.owned(user, groupID)
    if (fields.name !== undefined) checkName(fields.name)
    const group = this.threads.group(thread)!
    const next = { ...group, ...JSON.parse(JSON.stringify(fields)) } as GroupRow
    // Saved without a change: there is nothing to tell.
    if (JSON.stringify(next) === JSON.stringify(group)) return this.get(user, groupID)
    const { name, avatar, introduction, notification } = next
    this.db.update('chat_group', { name, avatar, introduction, notification }, { id: groupID })
    if (!quiet) this.tip(groupID, user, happened.changed, [], { changedFields: fields })
    return this.get(user, groupID)
  }

  changeOwner(user: string, groupID: string, newOwnerID: string) {
    this.owned(user, groupID)
    if (!this.threads.view(newOwnerID, groupThread(groupID))?.member) throw notFound('对方不在该群聊中')
    if (newOwnerID !== user) this.handOver(groupID, user, newOwnerID)
    return this.get(user, groupID)
  }

  private handOver(groupID: string, from: string, to: string) {
    this.db.update('chat_group', { owner: to }, { id: groupID })
    this.tip(groupID, from, happened.changed, [to], { changedFields: { ownerID: to } })
  }

  /** Of thousands the chat accounts alone. */
  memberIDs(user: string, groupID: string) {
    const { thread } = this.threads.requireMember(user, groupThread(groupID))
    return this.threads.memberIDs(thread)
  }

  /** The owner first, the others as they joined. */
  members(user: string, groupID: string, offset = 0, count = 100): GroupMember[] {
    const thread = groupThread(groupID)
    this.threads.requireMember(user, thread)
    const group = this.threads.group(thread)!
    const rank = (view: ViewRow) => (view.user === group.owner ? 0 : 1)
    const page = this.threads
      .members(thread)
      .toSorted((a, b) => rank(a) - rank(b))
      .slice(offset, offset + count)
    this.profiles.prepare(page.map(view => view.user))
    return page.map(view => ({
      ...this.profiles.of(view.user),
      nameCard: view.name_card,
      role: roleOf(view.user, group),
      joinTime: Math.floor(view.joined / 1000),
    }))
  }

  setNameCard(user: string, groupID: string, nameCard: string, whose = user) {
    const thread = groupThread(groupID)
    this.threads.requireMember(user, thread)
    if (whose !== user) this.owned(user, groupID)
    this.threads.requireMember(whose, thread)
    this.threads.changeView(whose, thread, { name_card: nameCard })
  }

  setRemindType(user: string, groupID: string, remind: RemindType) {
    const thread = groupThread(groupID)
    this.threads.requireMember(user, thread)
    this.threads.changeView(user, thread, { remind })
    this.threads.tellConversation(user, thread)
    return this.get(user, groupID)
  }

  /** The group, for its owner only. */
  owned(user: string, groupID: string) {
    const group = this.threads.group(groupThread(groupID))
    if (!group || group.dissolved) throw notFound('群聊不存在')
    if (group.owner !== user) throw notAllowed('只有群主可以操作')
    return group
  }

  /** A line in the group itself. */
  private tip(
    groupID: string,
    operatorID: string,
    operationType: GroupTipPayload['operationType'],
    users: string[],
    { changedFields, at }: Pick<GroupTipPayload, 'changedFields'> & { at?: number } = {},
  ) {
    const memberList = users
      .slice(0, namedInTip)
      .map(userID => ({ userID, nick: this.profiles.of(userID).nick }))
    const operatorNick = this.profiles.of(operatorID).nick
    const message = {
      ID: newId(),
      type: TYPES.GROUP_TIP,
      conversationType: TYPES.GROUP,
      from: operatorID,
      to: groupID,
      payload: {
        operationType,
        operatorID,
        operatorNick,
        memberList,
        memberCount: users.length,
        changedFields,
      },
    }
    this.threads.append(message, { at })
  }

  /** A line in the system conversation of someone who has left or lost the group. */
  private notice(user: string, operationType: number, operatorID: string, { id, name }: GroupRow) {
    this.threads.append({
      ID: newId(),
      type: 'SystemNotice',
      conversationType: TYPES.SYSTEM,
      from: administrator,
      to: user,
      payload: { operationType, operatorID, groupProfile: { groupID: id, name } },
    })
  }
}

const roleOf = (user: string, group: GroupRow): GroupRole =>
  group.owner === user ? TYPES.OWNER : TYPES.MEMBER

function checkName(name = '') {
  if (!name.trim()) throw notAllowed('请输入群名称')
}
