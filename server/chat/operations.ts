import { z } from 'zod'
import { CODE, TYPES } from '../../src/chat/client/types'
import { catchUp } from './catchUp'
import type { Chat } from './chat'
import { address, elements, id, ids, line, paragraph } from './requestSchemas'
import type { Phone } from './phones'
import { ChatRefusal, notFound } from './refusals'
import { longestSignal } from './signals'
import { checkReachable, send } from './sending'
import type { Draft } from './threads'

const messageID = z.string().regex(/^[\w-]{8,64}$/)

const draft = z
  .object({
    ID: messageID,
    to: id,
    conversationType: z.enum([TYPES.C2C, TYPES.GROUP]),
    random: z.number(),
    priority: line,
    needReadReceipt: z.boolean(),
    cloudCustomData: paragraph.optional(),
  })
  .and(elements)

/** What someone is called. Blanks alone are no name: the own one of the person stands in its place. */
const calling = line.trim()

/** Fields of a card, by name. */
const dataFields = z
  .record(z.string().regex(/^\w{1,64}$/), z.json())
  .refine(fields => Object.keys(fields).length <= 20)

/** What a signal says: it stays in the memory until its time has run out. */
const said = z.unknown().refine(data => (JSON.stringify(data) ?? '').length <= 64 * 1024)

const signal = z.object({
  ID: messageID,
  to: id,
  toDevice: id.optional(),
  kind: line.min(1),
  data: said,
  lasts: z.number().min(0).max(longestSignal),
})

/** Deleted at a time. All phones of the user hear of each conversation that this changes. */
const mostMessages = 100

const conversation = z.object({ conversationID: id })
const users = z.object({ userIDList: ids })
const group = z.object({ groupID: id })
const friendGroup = z.object({ name: line.min(1), userIDList: ids })

function checked<Schema extends z.ZodType>(schema: Schema, given: unknown): z.output<Schema> {
  const result = schema.safeParse(given, { reportInput: true })
  if (result.success) return result.data
  const [{ path, input, code }] = result.error.issues
  if (code === 'too_big' && typeof input === 'string')
    throw new ChatRefusal(CODE.TOO_LONG, '内容过长，请删减后重试')
  if (code === 'too_big' && Array.isArray(input))
    throw new ChatRefusal(CODE.TOO_LONG, '一次选择过多，请分几次操作')
  const field = path.join('.')
  // A page that was opened without its parameters asks for nobody.
  if (!input && /ID/.test(field)) throw notFound('该内容不存在')
  console.error('A chat request was wrong at', field || 'its top')
  throw new ChatRefusal(CODE.WRONG_REQUEST, '提交的内容有误，请返回后重试')
}

/** One operation: what it is given is checked first, then it runs for the signed-in caller. */
const operation =
  <Schema extends z.ZodType>(schema: Schema, run: (given: z.output<Schema>, phone: Phone) => unknown) =>
  (given: unknown, phone: Phone) =>
    run(checked(schema, given ?? {}), phone)

const nothing = z.object({})

/** What a connected client can ask for, by name. */
export function operationsOf(chat: Chat) {
  const { threads, groups, friends, profiles, signals } = chat
  return {
    ping: operation(nothing, () => null),
    catchUp: operation(
      z.object({ since: z.number(), listSince: z.number(), room: z.number().optional() }),
      (given, phone) => catchUp(chat, phone, given),
    ),

    conversation: operation(conversation, ({ conversationID }, { user }) =>
      threads.conversation(user, conversationID),
    ),
    pin: operation(conversation.extend({ isPinned: z.boolean() }), ({ conversationID, isPinned }, { user }) =>
      threads.pin(user, conversationID, isPinned),
    ),
    hide: operation(conversation, ({ conversationID }, { user }) => threads.hide(user, conversationID)),
    markRead: operation(conversation.extend({ upTo: z.number().optional() }), (given, { user }) =>
      threads.markRead(user, given.conversationID, given.upTo),
    ),

    send: operation(draft, (given, phone) => send(chat, { ...given, from: phone.user } as Draft, phone)),
    history: operation(
      conversation.extend({ before: z.string(), count: z.number().int().optional() }),
      ({ conversationID, before, count }, { user }) => threads.history(user, conversationID, before, count),
    ),
    recall: operation(z.object({ ID: id }), ({ ID }, { user }) => threads.recall(user, ID)),
    deleteMessages: operation(z.object({ IDs: ids.max(mostMessages) }), ({ IDs }, { user }) =>
      threads.deleteForOneself(user, IDs),
    ),
    modify: operation(z.object({ ID: id, payload: z.unknown() }), ({ ID, payload }, { user }) => {
      const { type } = threads.visibleMessage(user, ID)
      return threads.modify(user, ID, checked(elements, { type, payload }).payload)
    }),
    changeData: operation(z.object({ ID: id, fields: dataFields }), ({ ID, fields }, { user }) =>
      threads.changeData(user, ID, fields),
    ),

    signal: operation(signal, (given, { user, device }) => {
      checkReachable(chat, user, given.to)
      return signals.send({ ...given, from: user, fromDevice: device })
    }),
    endSignal: operation(z.object({ ID: id, data: said }), ({ ID, data }, { user, device }) =>
      signals.end(ID, { by: user, device, data }),
    ),

    profiles: operation(users, ({ userIDList }) => {
      profiles.prepare(userIDList)
      return userIDList.flatMap(id => profiles.find(id) ?? [])
    }),
    friends: operation(users.partial(), ({ userIDList }, { user }) => friends.list(user, userIDList)),
    updateFriend: operation(z.object({ userID: id, remark: calling }), ({ userID, remark }, { user }) =>
      friends.remark(user, userID, remark),
    ),
    addFriend: operation(
      z.object({
        to: id,
        wording: line.default(''),
        remark: calling.default(''),
        groupName: line.default(''),
        source: line.default(''),
      }),
      (application, { user }) => friends.apply(user, application),
    ),
    deleteFriends: operation(users, ({ userIDList }, { user }) => friends.end(user, userIDList)),
    checkFriend: operation(users, ({ userIDList }, { user }) => {
      const ownFriends = friends.friendsAmong(user, userIDList)
      return {
        successUserIDList: profiles.present(userIDList).map(userID => ({
          userID,
          relation: ownFriends.has(userID) ? TYPES.SNS_TYPE_BOTH_WAY : TYPES.NOT_FRIENDS,
        })),
      }
    }),
    applications: operation(nothing, (_, { user }) => friends.applications(user)),
    markApplicationsRead: operation(nothing, (_, { user }) => friends.markApplicationsRead(user)),
    acceptApplication: operation(
      z.object({ userID: id, remark: calling.default('') }),
      ({ userID, remark }, { user }) => friends.accept(user, userID, remark),
    ),
    refuseApplication: operation(z.object({ userID: id }), ({ userID }, { user }) =>
      friends.refuse(user, userID),
    ),
    friendGroups: operation(nothing, (_, { user }) => friends.groups(user)),
    createFriendGroup: operation(friendGroup, ({ name, userIDList }, { user }) =>
      friends.createGroup(user, name, userIDList),
    ),
    renameFriendGroup: operation(
      z.object({ oldName: line, newName: line.min(1) }),
      ({ oldName, newName }, { user }) => friends.renameGroup(user, oldName, newName),
    ),
    deleteFriendGroup: operation(z.object({ name: line }), ({ name }, { user }) =>
      friends.deleteGroup(user, name),
    ),
    addToFriendGroup: operation(friendGroup, ({ name, userIDList }, { user }) =>
      friends.addToGroup(user, name, userIDList),
    ),
    removeFromFriendGroup: operation(friendGroup, ({ name, userIDList }, { user }) =>
      friends.takeFromGroup(user, name, userIDList),
    ),
    blacklist: operation(nothing, (_, { user }) => friends.blacklist(user)),
    block: operation(users, ({ userIDList }, { user }) => friends.block(user, userIDList)),
    unblock: operation(users, ({ userIDList }, { user }) => friends.unblock(user, userIDList)),

    groups: operation(nothing, (_, { user }) => ({ groupList: groups.list(user) })),
    group: operation(group, ({ groupID }, { user }) => ({ group: groups.get(user, groupID) })),
    createGroup: operation(
      z.object({
        groupID: messageID,
        name: line,
        type: line.default(TYPES.WORK_GROUP),
        avatar: address.optional(),
        introduction: paragraph.optional(),
        memberList: z
          .array(z.object({ userID: id }))
          .max(5000)
          .default([]),
      }),
      ({ memberList, ...fields }, { user }) => ({
        group: groups.create(user, { ...fields, memberIDs: memberList.map(member => member.userID) }),
      }),
    ),
    updateGroup: operation(
      group.extend({
        name: line.optional(),
        avatar: address.optional(),
        introduction: paragraph.optional(),
        notification: paragraph.optional(),
      }),
      ({ groupID, ...fields }, { user }) => ({ group: groups.update(user, groupID, fields) }),
    ),
    groupMembers: operation(
      group.extend({
        offset: z.number().int().min(0).optional(),
        count: z.number().int().min(0).optional(),
      }),
      ({ groupID, offset, count }, { user }) => ({
        memberList: groups.members(user, groupID, offset, count),
      }),
    ),
    addGroupMember: operation(group.extend({ userIDList: ids }), ({ groupID, userIDList }, { user }) =>
      groups.add(user, groupID, userIDList),
    ),
    removeGroupMembers: operation(group.extend({ userIDList: ids }), ({ groupID, userIDList }, { user }) =>
      groups.remove(user, groupID, userIDList),
    ),
    setNameCard: operation(
      group.extend({ nameCard: calling, userID: id.optional() }),
      ({ groupID, nameCard, userID }, { user }) => groups.setNameCard(user, groupID, nameCard, userID),
    ),
    changeGroupOwner: operation(group.extend({ newOwnerID: id }), ({ groupID, newOwnerID }, { user }) => ({
      group: groups.changeOwner(user, groupID, newOwnerID),
    })),
    quitGroup: operation(group, ({ groupID }, { user }) => void groups.quit(user, groupID)),
    dissolveGroup: operation(group, ({ groupID }, { user }) => groups.dissolve(user, groupID)),
    setRemindType: operation(
      group.extend({ messageRemindType: z.enum([TYPES.REMIND, TYPES.REMIND_SILENT, TYPES.REMIND_BLOCK]) }),
      ({ groupID, messageRemindType }, { user }) => ({
        group: groups.setRemindType(user, groupID, messageRemindType),
      }),
    ),
  }
}

export type Operations = ReturnType<typeof operationsOf>

/** What changes nothing: guests may ask for it. */
const readings: (keyof Operations)[] = [
  'ping',
  'catchUp',
  'conversation',
  'history',
  'profiles',
  'friends',
  'checkFriend',
  'applications',
  'friendGroups',
  'blacklist',
  'groups',
  'group',
  'groupMembers',
]
export const isReading = (name: string) => (readings as string[]).includes(name)
