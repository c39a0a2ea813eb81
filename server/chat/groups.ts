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

/** `operationType` of tips, which report changes in the group's chat. */
const tipTypes = { joined: 1, left: 2, removed: 3, changed: 6 } as const
/** `operationType` of notices in a user's system conversation. */
const noticeTypes = { removed: 4, dissolved: 5 }

/** Phones show no more names than this. */
const maxNamesInTip = 5

type ProfileFields = Partial<Pick<GroupProfile, 'name' | 'avatar' | 'introduction' | 'notification'>>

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
      this.addNotice(user, noticeTypes.dissolved, group.owner, group)
    })
    jobQueue.on('group left', subject => {
      const [groupID, user, operator] = JSON.parse(subject) as [string, string, string]
      this.addNotice(user, noticeTypes.removed, operator, this.threads.group(groupThread(groupID))!)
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

  /** A retry creates no second group. If the form was edited, the existing group is changed. */
  create(
    user: string,
    {
      groupID,
      name,
      type,
      memberIDs,
      ...fields
    }: ProfileFields & { groupID: string; type: string; memberIDs: string[] },
    at = this.now(),
  ) {
    const thread = groupThread(groupID)
    const existing = this.threads.group(thread)
    if (existing && (existing.owner !== user || existing.dissolved)) throw notAllowed('群聊已存在')
    const digest = createHash('sha256')
      .update(JSON.stringify([name, fields, memberIDs]))
      .digest('base64url')
    // Others may have renamed or left the group since. A retry must not undo that.
    if (existing?.wish === digest) return this.get(user, groupID)
    if (existing) return this.updateResubmitted(user, groupID, { name, ...fields }, memberIDs, digest)
    checkName(name)
    const others = this.profiles.activeCodes(memberIDs).filter(id => id !== user)
    this.db.atomic(() => {
      this.db.insert('chat_group', {
        id: groupID,
        name: name ?? '',
        type,
        owner: user,
        created_at: Math.floor(at / 1000),
        avatar: fields.avatar ?? '',
        introduction: fields.introduction ?? '',
        wish: digest,
      })
      this.db.insert('chat_thread', { id: thread, kind: TYPES.GROUP, changed: this.db.nextVersion() })
      this.addMembers(thread, [user, ...others], at)
      this.addTip(groupID, user, tipTypes.joined, others, { at })
    })
    return this.get(user, groupID)
  }

  private updateResubmitted(
    user: string,
    groupID: string,
    fields: ProfileFields,
    memberIDs: string[],
    digest: string,
  ) {
    const members = this.threads.members(groupThread(groupID))
    // The first members have `joined` times 1 ms apart. Members with later times were added afterwards, and stay.
    const laterJoinsBegin = members.find(member => member.user === user)!.joined + members.length
    const deselected = members.filter(
      ({ user: id, joined }) => joined < laterJoinsBegin && ![user, ...memberIDs].includes(id),
    )
    this.update(user, groupID, fields)
    this.db.update('chat_group', { wish: digest }, { id: groupID })
    this.remove(
      user,
      groupID,
      deselected.map(member => member.user),
    )
    return this.add(user, groupID, memberIDs).group
  }

  /**
   * New members only see later messages. Their lists show the group at once, so that the next message needn't update
   * thousands of rows.
   */
  private addMembers(thread: string, users: string[], at: number) {
    this.db.run(
      `insert into chat_view (user, thread, conversation, shown, joined, from_seq, read_seq, changed)
        select users.value, thread.id, thread.id, 1, ? + users.key, last_seq, last_seq, ?
          from chat_thread as thread cross join json_each(?) as users
          where thread.id = ?
        on conflict (user, thread) do update set member = 1, shown = 1, joined = excluded.joined, name_card = '',
          from_seq = excluded.from_seq, read_seq = excluded.read_seq, remind = 'notify', changed = excluded.changed`,
      at,
      this.db.nextVersion(),
      JSON.stringify(users),
      thread,
    )
    this.updateMemberCount(thread)
  }

  private updateMemberCount(thread: string) {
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
    const added = this.profiles.activeCodes(userIDs).filter(id => !members.has(id))
    if (added.length) {
      this.db.atomic(() => {
        this.addMembers(thread, added, this.now())
        this.addTip(groupID, user, tipTypes.joined, added)
      })
    }
    return { successUserIDList: added, group: this.get(user, groupID) }
  }

  remove(user: string, groupID: string, userIDs: string[]) {
    const group = this.requireOwner(user, groupID)
    if (userIDs.includes(user)) throw notAllowed('群主不能移除自己')
    const members = this.membersOf(groupThread(groupID))
    const removed = userIDs.filter(id => members.has(id))
    if (!removed.length) return
    this.removeMembers(group, removed)
    this.passOnPins(groupID, removed)
    this.addTip(groupID, user, tipTypes.removed, removed)
    this.jobQueue.enqueueAll(
      'group left',
      removed.map(id => JSON.stringify([groupID, id, user])),
    )
  }

  private membersOf = (thread: string) => new Set(this.threads.memberIDs(thread))

  quit(user: string, groupID: string) {
    if (this.threads.group(groupThread(groupID))?.owner === user) throw notAllowed('请先转让群主~')
    this.leaveGroup(user, groupID)
  }

  /**
   * Removes a user who quits or deletes the account. If the owner leaves, the member who joined first becomes the
   * owner.
   */
  leaveGroup(user: string, groupID: string) {
    const thread = groupThread(groupID)
    const group = this.threads.group(thread)
    if (!group || !this.threads.view(user, thread)?.member) return
    this.removeMembers(group, [user])
    const [successor] = this.threads.members(thread)
    if (!successor) return this.db.update('chat_group', { dissolved: 1 }, { id: groupID })
    this.addTip(groupID, user, tipTypes.left, [user])
    if (group.owner === user) this.handOver(groupID, user, successor.user)
    this.passOnPins(groupID, [user])
  }

  /** Lets the group's owner take over the pins of former members, so that somebody can unpin them. */
  private passOnPins(groupID: string, leavers: string[]) {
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
    this.removeMembers(group, members)
    const others = members.filter(id => id !== user)
    this.jobQueue.enqueueAll(
      'group dissolved',
      others.map(id => JSON.stringify([groupID, id])),
    )
  }

  private removeMembers({ id }: GroupRow, users: string[]) {
    const thread = groupThread(id)
    this.db.atomic(() => {
      const leavers = JSON.stringify(users)
      const isLeaver = 'thread = ? and user in (select value from json_each(?))'
      this.db.run(
        `update chat_view set member = 0, shown = 0, pinned = 0, unread = 0, changed = ? where ${isLeaver}`,
        this.db.nextVersion(),
        thread,
        leavers,
      )
      this.db.run(`delete from chat_mention where ${isLeaver}`, thread, leavers)
      this.updateMemberCount(thread)
    })
    for (const user of users)
      this.phones.sendToUser(user, { event: 'conversationRemoved', conversationID: thread })
  }

  /** All members may change the name, only the owner the rest. With `quiet`, the chat doesn't report the change. */
  update(user: string, groupID: string, fields: ProfileFields, { quiet = false } = {}) {
    const thread = groupThread(groupID)
    this.threads.requireMember(user, thread)
    const needsOwner = Object.entries(fields).some(([key, value]) => key !== 'name' && value !== undefined)
    if (needsOwner) this.requireOwner(user, groupID)
    if (fields.name !== undefined) checkName(fields.name)
    const group = this.threads.group(thread)!
    const updated = { ...group, ...JSON.parse(JSON.stringify(fields)) } as GroupRow
    if (JSON.stringify(updated) === JSON.stringify(group)) return this.get(user, groupID)
    const { name, avatar, introduction, notification } = updated
    this.db.update('chat_group', { name, avatar, introduction, notification }, { id: groupID })
    if (!quiet) this.addTip(groupID, user, tipTypes.changed, [], { changedFields: fields })
    return this.get(user, groupID)
  }

  changeOwner(user: string, groupID: string, newOwnerID: string) {
    const thread = groupThread(groupID)
    // A retry of the former owner, whose latest message is the tip that `handOver` has added.
    const isRetry =
      this.threads.group(thread)?.owner === newOwnerID &&
      this.threads.latestMessageOf(user, thread)?.payload.includes(JSON.stringify({ ownerID: newOwnerID }))
    if (isRetry) return this.get(user, groupID)
    this.requireOwner(user, groupID)
    if (!this.threads.view(newOwnerID, thread)?.member) throw notFound('对方不在该群聊中')
    if (newOwnerID !== user) this.handOver(groupID, user, newOwnerID)
    return this.get(user, groupID)
  }

  private handOver(groupID: string, from: string, to: string) {
    this.db.update('chat_group', { owner: to }, { id: groupID })
    this.addTip(groupID, from, tipTypes.changed, [to], { changedFields: { ownerID: to } })
  }

  memberIDs(user: string, groupID: string) {
    const { thread } = this.threads.requireMember(user, groupThread(groupID))
    return this.threads.memberIDs(thread)
  }

  /** The owner first, then by time of joining. */
  members(user: string, groupID: string, offset = 0, count = 100): GroupMember[] {
    const thread = groupThread(groupID)
    this.threads.requireMember(user, thread)
    const group = this.threads.group(thread)!
    const rank = (view: ViewRow) => (view.user === group.owner ? 0 : 1)
    const page = this.threads
      .members(thread)
      .toSorted((a, b) => rank(a) - rank(b))
      .slice(offset, offset + count)
    this.profiles.preload(page.map(view => view.user))
    return page.map(view => ({
      ...this.profiles.of(view.user),
      nameCard: view.name_card,
      role: roleOf(view.user, group),
      joinTime: Math.floor(view.joined / 1000),
    }))
  }

  setNameCard(user: string, groupID: string, nameCard: string, memberID = user) {
    const thread = groupThread(groupID)
    this.threads.requireMember(user, thread)
    if (memberID !== user) this.requireOwner(user, groupID)
    this.threads.requireMember(memberID, thread)
    this.threads.changeView(memberID, thread, { name_card: nameCard })
  }

  setRemindType(user: string, groupID: string, remind: RemindType) {
    const thread = groupThread(groupID)
    this.threads.requireMember(user, thread)
    this.threads.changeView(user, thread, { remind })
    this.threads.sendConversation(user, thread)
    return this.get(user, groupID)
  }

  requireOwner(user: string, groupID: string) {
    const group = this.threads.group(groupThread(groupID))
    if (!group || group.dissolved) throw notFound('群聊不存在')
    if (group.owner !== user) throw notAllowed('只有群主可以操作')
    return group
  }

  private addTip(
    groupID: string,
    operatorID: string,
    operationType: GroupTipPayload['operationType'],
    users: string[],
    { changedFields, at }: Pick<GroupTipPayload, 'changedFields'> & { at?: number } = {},
  ) {
    const memberList = users
      .slice(0, maxNamesInTip)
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

  private addNotice(user: string, operationType: number, operatorID: string, { id, name }: GroupRow) {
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
