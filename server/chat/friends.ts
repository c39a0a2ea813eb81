import {
  CODE,
  TYPES,
  type Friend,
  type FriendApplications,
  type FriendGroup,
} from '../../src/chat/client/types'
import type { ApplicationRow, ChatDatabase } from './database'
import type { Phones } from './phones'
import type { Profiles } from './profiles'
import { ChatRefusal, notFound } from './refusals'
import { threadOf, type Threads } from './threads'

interface FriendRow {
  user: string
  friend: string
  remark: string
}

/** In all groups of one user: each look at the list of friends reads them. */
const mostGrouped = 20_000

/** Friendships, what leads to them, and whom a user has blocked. */
export class Friends {
  constructor(
    private readonly db: ChatDatabase,
    private readonly threads: Threads,
    private readonly profiles: Profiles,
    private readonly phones: Phones,
    private readonly now: () => number,
  ) {}

  list(user: string, among?: string[]): Friend[] {
    const groupsOf = new Map<string, string[]>()
    for (const { name, userIDList } of this.groups(user))
      for (const id of userIDList) groupsOf.set(id, [...(groupsOf.get(id) ?? []), name])
    const wanted = among && new Set(among)
    const friends = this.db
      .all<{ friend: string; remark: string }>(
        'select friend, remark from chat_friend where user = ? order by since, friend',
        user,
      )
      .filter(({ friend }) => !wanted || wanted.has(friend))
    this.profiles.prepare(friends.map(({ friend }) => friend))
    return friends.map(({ friend, remark }) => ({
      userID: friend,
      remark,
      profile: this.profiles.of(friend),
      groupList: groupsOf.get(friend) ?? [],
    }))
  }

  /** Their chat accounts alone, since the list itself is slow for thousands. */
  userCodes = (user: string) =>
    this.db
      .all<{ friend: string }>('select friend from chat_friend where user = ?', user)
      .map(({ friend }) => friend)

  areFriends = (user: string, other: string) =>
    !!this.db.get('select 1 from chat_friend where user = ? and friend = ?', user, other)

  /** Those of them who are the user's friends. */
  friendsAmong = (user: string, others: string[]) =>
    this.pairedWith('chat_friend', ['user', 'friend'], user, others)

  /** Whether the user has blocked the other. */
  isBlocked = (user: string, other: string) =>
    !!this.db.get('select 1 from chat_block where user = ? and blocked = ?', user, other)

  /** Makes friends of both. Nothing happens where one has blocked the other. */
  befriend(user: string, others: string[]) {
    const apart = [
      this.friendsAmong(user, others),
      this.pairedWith('chat_block', ['user', 'blocked'], user, others),
      this.pairedWith('chat_block', ['blocked', 'user'], user, others),
    ]
    const made = this.profiles
      .present(others)
      .filter(other => other !== user && !apart.some(known => known.has(other)))
    if (!made.length) return
    this.db.atomic(() => {
      for (const columns of ['user, friend', 'friend, user'])
        this.db.run(
          `insert into chat_friend (${columns}, since) select ?, value, ? from json_each(?)`,
          ...[user, this.now(), JSON.stringify(made)],
        )
      this.dropApplications(user, made)
    })
    this.tellFriends([user, ...made])
  }

  end(user: string, others: string[]) {
    const ended = this.removePairs<FriendRow>('chat_friend', ['user', 'friend'], user, others)
    this.tellFriends([...new Set([user, ...ended.map(({ user: one }) => one)])])
    for (const { user: one, friend, remark } of ended) if (remark) this.tellName(one, friend)
  }

  /** Those of the others with whom the user stands in a table. */
  private pairedWith(table: string, [one, other]: [string, string], user: string, others: string[]) {
    const rows = this.db.all<{ other: string }>(
      `select ${other} as other from ${table} where ${one} = ? and ${other} in (select value from json_each(?))`,
      ...[user, JSON.stringify(others)],
    )
    return new Set(rows.map(row => row.other))
  }

  /** What stands between the user and each of the others, whichever of them it began with. Gives what stood there. */
  private removePairs<Row>(table: string, columns: [string, string], user: string, others: string[]) {
    return this.db.atomic(() =>
      [columns, columns.toReversed()].flatMap(([one, other]) =>
        this.db.all<Row>(
          `delete from ${table} where ${one} = ? and ${other} in (select value from json_each(?)) returning *`,
          ...[user, JSON.stringify(others)],
        ),
      ),
    )
  }

  private dropApplications(user: string, others: string[]) {
    const columns: [string, string] = ['applicant', 'receiver']
    const dropped = this.removePairs<ApplicationRow>('chat_application', columns, user, others)
    for (const one of new Set(dropped.flatMap(({ applicant, receiver }) => [applicant, receiver])))
      this.tellApplications(one)
  }

  /** The account ends: it disappears from all friend lists and applications. */
  leave(user: string) {
    const applicants = this.applications(user).friendApplicationList.map(({ userID }) => userID)
    this.dropApplications(user, applicants)
    this.end(user, this.userCodes(user))
  }

  private tellFriends(users: string[]) {
    for (const user of users) this.phones.tell(user, { event: 'friends' })
  }

  remark(user: string, friend: string, remark: string) {
    if (!this.db.update('chat_friend', { remark }, { user, friend })) throw notFound('对方还不是你的好友')
    this.phones.tell(user, { event: 'friends' })
    this.tellName(user, friend)
  }

  /** The conversation list shows the remark as the name. */
  private tellName(user: string, friend: string) {
    const conversationID = TYPES.C2C + friend
    this.threads.changeView(user, threadOf(user, conversationID))
    this.threads.tellConversation(user, conversationID)
  }

  // ---- Applications

  apply(
    user: string,
    application: { to: string; wording: string; remark: string; groupName: string; source: string },
  ) {
    const { to, wording, source, remark, groupName } = application
    if (to === user) throw new ChatRefusal(CODE.WRONG_REQUEST, '不能添加自己为好友')
    if (!this.profiles.isHere(to)) throw new ChatRefusal(CODE.UNKNOWN_RECEIVER, '该人员未启用聊天功能')
    if (this.areFriends(user, to)) throw new ChatRefusal(CODE.WRONG_REQUEST, '对方已是你的好友')
    if (this.isBlocked(to, user)) throw new ChatRefusal(CODE.BLOCKED, '对方拒绝了你的好友申请')
    if (this.isBlocked(user, to)) throw new ChatRefusal(CODE.BLOCKED, '请先将对方移出黑名单')
    const time = Math.floor(this.now() / 1000)
    this.db.insert(
      'chat_application',
      { applicant: user, receiver: to, wording, source, remark, group_name: groupName, time },
      'replace',
    )
    if (this.application(to, user)) {
      this.accept(user, to, remark)
      if (this.group(user, groupName)) this.addToGroup(user, groupName, [to])
      return
    }
    this.tellApplications(user)
    this.tellApplications(to)
  }

  private application = (applicant: string, receiver: string) =>
    this.db.get<ApplicationRow>(
      'select * from chat_application where applicant = ? and receiver = ?',
      applicant,
      receiver,
    )

  accept(user: string, applicant: string, remark: string) {
    const application = this.application(applicant, user)
    if (!application && !this.areFriends(user, applicant)) throw notFound('好友申请不存在')
    this.befriend(user, [applicant])
    if (!this.areFriends(user, applicant)) throw new ChatRefusal(CODE.BLOCKED, '请先将对方移出黑名单')
    if (remark) this.remark(user, applicant, remark)
    if (application?.remark) this.remark(applicant, user, application.remark)
    if (application?.group_name && this.group(applicant, application.group_name))
      this.addToGroup(applicant, application.group_name, [user])
  }

  refuse(user: string, applicant: string) {
    this.db.remove('chat_application', { applicant, receiver: user })
    this.tellApplications(user)
    this.tellApplications(applicant)
  }

  applications(user: string): FriendApplications {
    const rows = this.db.all<ApplicationRow>(
      `select * from chat_application where receiver = ? union
        select * from chat_application where applicant = ? order by time desc`,
      user,
      user,
    )
    this.profiles.prepare(rows.map(({ applicant, receiver }) => (receiver === user ? applicant : receiver)))
    return {
      friendApplicationList: rows.map(({ applicant, receiver, wording, source, time }) => ({
        ...this.profiles.of(receiver === user ? applicant : receiver),
        wording,
        source,
        time,
        type: receiver === user ? TYPES.APPLICATION_RECEIVED : TYPES.APPLICATION_SENT,
      })),
      unreadCount: rows.filter(({ receiver, read }) => receiver === user && !read).length,
    }
  }

  markApplicationsRead(user: string) {
    if (this.db.update('chat_application', { read: 1 }, { receiver: user, read: 0 }))
      this.tellApplications(user)
  }

  private tellApplications(user: string) {
    if (this.phones.isConnected(user))
      this.phones.tell(user, { event: 'applications', applications: this.applications(user) })
  }

  // ---- Friend groups

  groups(user: string): FriendGroup[] {
    return this.db
      .all<{ name: string; members: string }>(
        'select name, members from chat_friend_group where user = ? order by position',
        user,
      )
      .map(({ name, members }) => ({ name, userIDList: JSON.parse(members) }))
  }

  private group = (user: string, name: string) => this.groups(user).find(group => group.name === name)

  createGroup(user: string, name: string, userIDs: string[]) {
    const held = this.group(user, name)
    // A phone that lost the answer asks again, and gets no second group.
    if (held && held.userIDList.join() !== userIDs.join())
      throw new ChatRefusal(CODE.WRONG_REQUEST, '分组已存在')
    if (held) return
    this.db.atomic(() => {
      this.db.run(
        `insert into chat_friend_group (user, name, position)
          select ?, ?, coalesce(max(position), 0) + 1 from chat_friend_group where user = ?`,
        user,
        name,
        user,
      )
      this.addToGroup(user, name, userIDs)
    })
  }

  renameGroup(user: string, oldName: string, newName: string) {
    if (this.group(user, newName)) {
      if (!this.group(user, oldName)) return
      throw new ChatRefusal(CODE.WRONG_REQUEST, '分组已存在')
    }
    if (!this.db.update('chat_friend_group', { name: newName }, { user, name: oldName }))
      throw notFound('分组不存在')
  }

  deleteGroup(user: string, name: string) {
    this.db.remove('chat_friend_group', { user, name })
  }

  addToGroup(user: string, name: string, userIDs: string[]) {
    const friends = this.friendsAmong(user, userIDs)
    this.setGroup(user, name, held => [...new Set([...held, ...userIDs.filter(id => friends.has(id))])])
  }

  takeFromGroup(user: string, name: string, userIDs: string[]) {
    const gone = new Set(userIDs)
    this.setGroup(user, name, held => held.filter(id => !gone.has(id)))
  }

  private setGroup(user: string, name: string, change: (held: string[]) => string[]) {
    const groups = this.groups(user)
    const group = groups.find(group => group.name === name)
    if (!group) throw notFound('分组不存在')
    const members = change(group.userIDList)
    const others = groups.reduce((sum, { userIDList }) => sum + userIDList.length, -group.userIDList.length)
    if (members.length > group.userIDList.length && members.length + others > mostGrouped)
      throw new ChatRefusal(CODE.WRONG_REQUEST, '分组内人数过多，请删减后重试')
    this.db.update('chat_friend_group', { members: JSON.stringify(members) }, { user, name })
  }

  // ---- Black list

  blacklist(user: string) {
    return this.db
      .all<{ blocked: string }>('select blocked from chat_block where user = ?', user)
      .map(row => row.blocked)
  }

  block(user: string, others: string[]) {
    const known = this.profiles.present(others).filter(other => other !== user)
    if (!known.length) throw new ChatRefusal(CODE.WRONG_REQUEST, '不能将该用户加入黑名单')
    this.db.atomic(() => {
      this.db.run(
        'insert or ignore into chat_block (user, blocked) select ?, value from json_each(?)',
        ...[user, JSON.stringify(known)],
      )
      this.dropApplications(user, known)
    })
    this.end(user, known)
  }

  unblock(user: string, others: string[]) {
    this.db.run(
      'delete from chat_block where user = ? and blocked in (select value from json_each(?))',
      ...[user, JSON.stringify(others)],
    )
  }
}
