import { z } from 'zod'
import { CODE, TYPES } from '../../src/chat/client/types'
import { catchUp } from './catchUp'
import type { Chat } from './chat'
import { address, messageElements, id, ids, shortText, longText } from './requestSchemas'
import type { Phone } from './phones'
import { ChatRefusal, notFound } from './refusals'
import { maxSignalLifetime } from './signals'
import { checkReachable, sendMessage } from './sending'
import type { MessageDraft } from './threads'

const messageID = z.string().regex(/^[\w-]{8,64}$/)

const draft = z
  .object({
    ID: messageID,
    to: id,
    conversationType: z.enum([TYPES.C2C, TYPES.GROUP]),
    random: z.number(),
    priority: shortText,
    needReadReceipt: z.boolean(),
    cloudCustomData: longText.optional(),
  })
  .and(messageElements)

/** A friend's remark, or a member's name in a group. If it is blank, phones show the person's own name. */
const displayName = shortText.trim()

/** New values for fields of a card. */
const dataFields = z
  .record(z.string().regex(/^\w{1,64}$/), z.json())
  .refine(fields => Object.keys(fields).length <= 20)

/** Limited, since signals stay in memory until they expire. */
const signalData = z.unknown().refine(data => (JSON.stringify(data) ?? '').length <= 64 * 1024)

const signal = z.object({
  ID: messageID,
  to: id,
  toDevice: id.optional(),
  kind: shortText.min(1),
  data: signalData,
  lasts: z.number().min(0).max(maxSignalLifetime),
})

/** Per request. Afterwards, the user's phones get each of the changed conversations again. */
const maxDeletedMessages = 100

const conversation = z.object({ conversationID: id })
const seenConversation = conversation.extend({ upTo: z.number().optional() })
const users = z.object({ userIDList: ids })
const group = z.object({ groupID: id })
const friendGroup = z.object({ name: shortText.min(1), userIDList: ids })

function validate<Schema extends z.ZodType>(schema: Schema, data: unknown): z.output<Schema> {
  const result = schema.safeParse(data, { reportInput: true })
  if (result.success) return result.data
  const [{ path, input, code }] = result.error.issues
  if (code === 'too_big' && typeof input === 'string')
    throw new ChatRefusal(CODE.TOO_LONG, '内容过长，请删减后重试')
  if (code === 'too_big' && Array.isArray(input))
    throw new ChatRefusal(CODE.TOO_LONG, '一次选择过多，请分几次操作')
  const field = path.join('.')
  // Pages that were opened without parameters send no id.
  if (!input && /ID/.test(field)) throw notFound('该内容不存在')
  console.error('A chat request was wrong at', field || 'its top')
  throw new ChatRefusal(CODE.WRONG_REQUEST, '提交的内容有误，请返回后重试')
}

/** Creates an operation that validates its data before it runs for the user of `phone`. */
const operation =
  <Schema extends z.ZodType>(schema: Schema, run: (data: z.output<Schema>, phone: Phone) => unknown) =>
  (data: unknown, phone: Phone) =>
    run(validate(schema, data ?? {}), phone)

const noData = z.object({})

export function operationsOf(chat: Chat) {
  const { threads, groups, friends, profiles, signals } = chat
  /** For several changes: if the server stops in the middle, none is stored, and the phone's retry makes all. */
  const transaction: typeof operation = (schema, run) =>
    operation(schema, (data, phone) => chat.db.atomic(() => run(data, phone)))
  return {
    ping: operation(noData, () => null),
    catchUp: operation(
      z.object({ since: z.number(), listSince: z.number(), room: z.number().optional() }),
      (data, phone) => catchUp(chat, phone, data),
    ),

    conversation: operation(conversation, ({ conversationID }, { user }) =>
      threads.conversation(user, conversationID),
    ),
    pin: operation(conversation.extend({ isPinned: z.boolean() }), ({ conversationID, isPinned }, { user }) =>
      threads.pin(user, conversationID, isPinned),
    ),
    hide: operation(seenConversation, ({ conversationID, upTo }, { user }) =>
      threads.hide(user, conversationID, upTo),
    ),
    markRead: operation(seenConversation, ({ conversationID, upTo }, { user }) =>
      threads.markRead(user, conversationID, upTo),
    ),

    send: operation(draft, (data, phone) =>
      sendMessage(chat, { ...data, from: phone.user } as MessageDraft, phone),
    ),
    history: operation(
      conversation.extend({ before: z.string(), count: z.number().int().optional() }),
      ({ conversationID, before, count }, { user }) => threads.history(user, conversationID, before, count),
    ),
    recall: operation(z.object({ ID: id }), ({ ID }, { user }) => threads.recall(user, ID)),
    deleteMessages: operation(z.object({ IDs: ids.max(maxDeletedMessages) }), ({ IDs }, { user }) =>
      threads.deleteForOneself(user, IDs),
    ),
    modify: operation(z.object({ ID: id, payload: z.unknown() }), ({ ID, payload }, { user }) => {
      const { type } = threads.visibleMessage(user, ID)
      return threads.modify(user, ID, validate(messageElements, { type, payload }).payload)
    }),
    changeData: operation(z.object({ ID: id, fields: dataFields }), ({ ID, fields }, { user }) =>
      threads.changeData(user, ID, fields),
    ),

    signal: operation(signal, (data, { user, device }) => {
      checkReachable(chat, user, data.to)
      return signals.send({ ...data, from: user, fromDevice: device })
    }),
    endSignal: operation(z.object({ ID: id, data: signalData }), ({ ID, data }, { user, device }) =>
      signals.end(ID, { by: user, device, data }),
    ),

    profiles: operation(users, ({ userIDList }) => {
      profiles.preload(userIDList)
      return userIDList.flatMap(id => profiles.find(id) ?? [])
    }),
    friends: operation(users.partial(), ({ userIDList }, { user }) => friends.list(user, userIDList)),
    updateFriend: transaction(z.object({ userID: id, remark: displayName }), ({ userID, remark }, { user }) =>
      friends.setRemark(user, userID, remark),
    ),
    addFriend: transaction(
      z.object({
        to: id,
        wording: shortText.default(''),
        remark: displayName.default(''),
        groupName: shortText.default(''),
        source: shortText.default(''),
      }),
      (application, { user }) => friends.apply(user, application),
    ),
    deleteFriends: transaction(users, ({ userIDList }, { user }) => friends.unfriend(user, userIDList)),
    checkFriend: operation(users, ({ userIDList }, { user }) => {
      const ownFriends = friends.friendsAmong(user, userIDList)
      return {
        successUserIDList: profiles.activeCodes(userIDList).map(userID => ({
          userID,
          relation: ownFriends.has(userID) ? TYPES.SNS_TYPE_BOTH_WAY : TYPES.NOT_FRIENDS,
        })),
      }
    }),
    applications: operation(noData, (_, { user }) => friends.applications(user)),
    markApplicationsRead: operation(noData, (_, { user }) => friends.markApplicationsRead(user)),
    acceptApplication: transaction(
      z.object({ userID: id, remark: displayName.default('') }),
      ({ userID, remark }, { user }) => friends.accept(user, userID, remark),
    ),
    refuseApplication: operation(z.object({ userID: id }), ({ userID }, { user }) =>
      friends.refuse(user, userID),
    ),
    friendGroups: operation(noData, (_, { user }) => friends.groups(user)),
    createFriendGroup: operation(friendGroup, ({ name, userIDList }, { user }) =>
      friends.createGroup(user, name, userIDList),
    ),
    renameFriendGroup: operation(
      z.object({ oldName: shortText, newName: shortText.min(1) }),
      ({ oldName, newName }, { user }) => friends.renameGroup(user, oldName, newName),
    ),
    deleteFriendGroup: operation(z.object({ name: shortText }), ({ name }, { user }) =>
      friends.deleteGroup(user, name),
    ),
    addToFriendGroup: operation(friendGroup, ({ name, userIDList }, { user }) =>
      friends.addToGroup(user, name, userIDList),
    ),
    removeFromFriendGroup: operation(friendGroup, ({ name, userIDList }, { user }) =>
      friends.removeFromGroup(user, name, userIDList),
    ),
    blacklist: operation(noData, (_, { user }) => friends.blacklist(user)),
    block: transaction(users, ({ userIDList }, { user }) => friends.block(user, userIDList)),
    unblock: operation(users, ({ userIDList }, { user }) => friends.unblock(user, userIDList)),

    groups: operation(noData, (_, { user }) => ({ groupList: groups.list(user) })),
    group: operation(group, ({ groupID }, { user }) => ({ group: groups.get(user, groupID) })),
    createGroup: transaction(
      z.object({
        groupID: messageID,
        name: shortText,
        type: shortText.default(TYPES.WORK_GROUP),
        avatar: address.optional(),
        introduction: longText.optional(),
        memberList: z
          .array(z.object({ userID: id }))
          .max(5000)
          .default([]),
      }),
      ({ memberList, ...fields }, { user }) => ({
        group: groups.create(user, { ...fields, memberIDs: memberList.map(member => member.userID) }),
      }),
    ),
    updateGroup: transaction(
      group.extend({
        name: shortText.optional(),
        avatar: address.optional(),
        introduction: longText.optional(),
        notification: longText.optional(),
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
    removeGroupMembers: transaction(group.extend({ userIDList: ids }), ({ groupID, userIDList }, { user }) =>
      groups.remove(user, groupID, userIDList),
    ),
    setNameCard: operation(
      group.extend({ nameCard: displayName, userID: id.optional() }),
      ({ groupID, nameCard, userID }, { user }) => groups.setNameCard(user, groupID, nameCard, userID),
    ),
    changeGroupOwner: transaction(group.extend({ newOwnerID: id }), ({ groupID, newOwnerID }, { user }) => ({
      group: groups.changeOwner(user, groupID, newOwnerID),
    })),
    quitGroup: transaction(group, ({ groupID }, { user }) => void groups.quit(user, groupID)),
    dissolveGroup: transaction(group, ({ groupID }, { user }) => groups.dissolve(user, groupID)),
    setRemindType: operation(
      group.extend({ messageRemindType: z.enum([TYPES.REMIND, TYPES.REMIND_SILENT, TYPES.REMIND_BLOCK]) }),
      ({ groupID, messageRemindType }, { user }) => ({
        group: groups.setRemindType(user, groupID, messageRemindType),
      }),
    ),
  }
}

export type Operations = ReturnType<typeof operationsOf>

/** Allowed for guests. */
const readOnlyOperations: (keyof Operations)[] = [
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
export const isReadOnly = (name: string) => (readOnlyOperations as string[]).includes(name)
