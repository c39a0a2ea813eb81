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

/** For all friend groups of a user together, since each request for the friend list reads them. */
const maxGroupedFriends = 20_000

export class Friends {
  constructor(
    private readonly db: ChatDatabase,
    private readonly threads: Threads,
    private readonly profiles: Profiles,
    private readonly phones: Phones,
    private readonly now: () => number,
  ) {}

  list(user: string, onlyIDs?: string[]): Friend[] {
    const groupsOf = new Map<string, string[]>()
    for (const { name, userIDList } of this.groups(user))
      for (const id of userIDList) groupsOf.set(id, [...(groupsOf.get(id) ?? []), name])
    const idSet = onlyIDs && new Set(onlyIDs)
    const friends = this.db
      .all<{ friend: string; remark: string }>(
        'select friend, remark from chat_friend where user = ? order by since, friend',
        user,
      )
      .filter(({ friend }) => !idSet || idSet.has(friend))
    this.profiles.preload(friends.map(({ friend }) => friend))
    return friends.map(({ friend, remark }) => ({
      userID: friend,
      remark,
      profile: this.profiles.of(friend),
      groupList: groupsOf.get(friend) ?? [],
    }))
  }

  /** Returns only chat accounts, since `list` is slow for thousands of friends. */
  userCodes = (user: string) =>
    this.db
      .all<{ friend: string }>('select friend from chat_friend where user = ?', user)
      .map(({ friend }) => friend)

  areFriends = (user: string, other: string) =>
    !!this.db.get('select 1 from chat_friend where user = ? and friend = ?', user, other)

  friendsAmong = (user: string, others: string[]) =>
    this.relatedUsers('chat_friend', ['user', 'friend'], user, others)

  /** Whether `user` has blocked `other`. */
  isBlocked = (user: string, other: string) =>
    !!this.db.get('select 1 from chat_block where user = ? and blocked = ?', user, other)

  /** Ignores people who have blocked the user or whom the user has blocked. */
  befriend(user: string, others: string[]) {
    const excluded = [
      this.friendsAmong(user, others),
      this.relatedUsers('chat_block', ['user', 'blocked'], user, others),
      this.relatedUsers('chat_block', ['blocked', 'user'], user, others),
    ]
    const newFriends = this.profiles
      .activeCodes(others)
      .filter(other => other !== user && !excluded.some(users => users.has(other)))
    if (!newFriends.length) return
    this.db.atomic(() => {
      for (const columns of ['user, friend', 'friend, user'])
        this.db.run(
          `insert into chat_friend (${columns}, since) select ?, value, ? from json_each(?)`,
          ...[user, this.now(), JSON.stringify(newFriends)],
        )
      this.removeApplications(user, newFriends)
    })
    this.sendFriendsChange([user, ...newFriends])
  }

  unfriend(user: string, others: string[]) {
    const removed = this.removePairs<FriendRow>('chat_friend', ['user', 'friend'], user, others)
    this.sendFriendsChange([...new Set([user, ...removed.map(({ user: one }) => one)])])
    for (const { user: one, friend, remark } of removed) if (remark) this.sendNameChange(one, friend)
  }

  /** Returns the `others` for whom the table has a row with the user. `one` is the user's column. */
  private relatedUsers(table: string, [one, other]: [string, string], user: string, others: string[]) {
    const rows = this.db.all<{ other: string }>(
      `select ${other} as other from ${table} where ${one} = ? and ${other} in (select value from json_each(?))`,
      ...[user, JSON.stringify(others)],
    )
    return new Set(rows.map(row => row.other))
  }

  /** Deletes and returns the rows that connect the user with the others, in both directions. */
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

  private removeApplications(user: string, others: string[]) {
    const columns: [string, string] = ['applicant', 'receiver']
    const removed = this.removePairs<ApplicationRow>('chat_application', columns, user, others)
    for (const one of new Set(removed.flatMap(({ applicant, receiver }) => [applicant, receiver])))
      this.sendApplications(one)
  }

  /** Removes a deleted account from all friend lists and friend applications. */
  leave(user: string) {
    const applicants = this.applications(user).friendApplicationList.map(({ userID }) => userID)
    this.removeApplications(user, applicants)
    this.unfriend(user, this.userCodes(user))
  }

  private sendFriendsChange(users: string[]) {
    for (const user of users) this.phones.sendToUser(user, { event: 'friends' })
  }

  setRemark(user: string, friend: string, remark: string) {
    if (!this.db.update('chat_friend', { remark }, { user, friend })) throw notFound('对方还不是你的好友')
    this.phones.sendToUser(user, { event: 'friends' })
    this.sendNameChange(user, friend)
  }

  /** Sends the conversation again, which shows the remark as the friend's name. */
  private sendNameChange(user: string, friend: string) {
    const conversationID = TYPES.C2C + friend
    this.threads.changeView(user, threadOf(user, conversationID))
    this.threads.sendConversation(user, conversationID)
  }

  // ---- Friend applications

  apply(
    user: string,
    application: { to: string; wording: string; remark: string; groupName: string; source: string },
  ) {
    const { to, wording, source, remark, groupName } = application
    if (to === user) throw new ChatRefusal(CODE.WRONG_REQUEST, '不能添加自己为好友')
    if (!this.profiles.isActive(to)) throw new ChatRefusal(CODE.UNKNOWN_RECEIVER, '该人员未启用聊天功能')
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
    this.sendApplications(user)
    this.sendApplications(to)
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
    if (remark) this.setRemark(user, applicant, remark)
    if (application?.remark) this.setRemark(applicant, user, application.remark)
    if (application?.group_name && this.group(applicant, application.group_name))
      this.addToGroup(applicant, application.group_name, [user])
  }

  refuse(user: string, applicant: string) {
    this.db.remove('chat_application', { applicant, receiver: user })
    this.sendApplications(user)
    this.sendApplications(applicant)
  }

  applications(user: string): FriendApplications {
    const rows = this.db.all<ApplicationRow>(
      `select * from chat_application where receiver = ? union
        select * from chat_application where applicant = ? order by time desc`,
      user,
      user,
    )
    this.profiles.preload(rows.map(({ applicant, receiver }) => (receiver === user ? applicant : receiver)))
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
      this.sendApplications(user)
  }

  private sendApplications(user: string) {
    if (this.phones.isConnected(user))
      this.phones.sendToUser(user, { event: 'applications', applications: this.applications(user) })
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
    const existing = this.group(user, name)
    // A retry with the same members creates no second group.
    if (existing && existing.userIDList.join() !== userIDs.join())
      throw new ChatRefusal(CODE.WRONG_REQUEST, '分组已存在')
    if (existing) return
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
    this.changeGroup(user, name, members => [
      ...new Set([...members, ...userIDs.filter(id => friends.has(id))]),
    ])
  }

  removeFromGroup(user: string, name: string, userIDs: string[]) {
    const removedIDs = new Set(userIDs)
    this.changeGroup(user, name, members => members.filter(id => !removedIDs.has(id)))
  }

  private changeGroup(user: string, name: string, change: (members: string[]) => string[]) {
    const groups = this.groups(user)
    const group = groups.find(group => group.name === name)
    if (!group) throw notFound('分组不存在')
    const members = change(group.userIDList)
    const others = groups.reduce((sum, { userIDList }) => sum + userIDList.length, -group.userIDList.length)
    if (members.length > group.userIDList.length && members.length + others > maxGroupedFriends)
      throw new ChatRefusal(CODE.WRONG_REQUEST, '分组内人数过多，请删减后重试')
    this.db.update('chat_friend_group', { members: JSON.stringify(members) }, { user, name })
  }

  // ---- Blocked users

  blacklist(user: string) {
    return this.db
      .all<{ blocked: string }>('select blocked from chat_block where user = ?', user)
      .map(row => row.blocked)
  }

  block(user: string, others: string[]) {
    const blocked = this.profiles.activeCodes(others).filter(other => other !== user)
    if (!blocked.length) throw new ChatRefusal(CODE.WRONG_REQUEST, '不能将该用户加入黑名单')
    this.db.atomic(() => {
      this.db.run(
        'insert or ignore into chat_block (user, blocked) select ?, value from json_each(?)',
        ...[user, JSON.stringify(blocked)],
      )
      this.removeApplications(user, blocked)
    })
    this.unfriend(user, blocked)
  }

  unblock(user: string, others: string[]) {
    this.db.run(
      'delete from chat_block where user = ? and blocked in (select value from json_each(?))',
      ...[user, JSON.stringify(others)],
    )
  }
}
