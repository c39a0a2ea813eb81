import type { ChatMessage, GroupProfile } from './client/types'

/** Chat events that are reported to the company server, with their data. */
export interface CopiedEvents {
  messageCallback: ChatMessage
  messageRevokeCallback: ChatMessage
  createGroupCallback: GroupProfile
  groupEditCallback: GroupProfile
  joinGroupCallback: { successUserIDList: string[]; group: GroupProfile }
  deleteGruopMebberCallback: { group: GroupProfile; userIDList: string[]; operatorID: string }
  quitGroupCallback: { operatorID: string; groupInfo: GroupProfile; type: string }
}

type EventRecord = { CallbackCommand: string } & Record<string, unknown>

const members = (ids: string[]) => ids.map(id => ({ Member_Account: id }))

/** Capitalises the names of fields, but not in nested records. */
function capitaliseKeys(payload: unknown) {
  if (typeof payload !== 'object' || payload === null || Array.isArray(payload)) return payload
  return Object.fromEntries(
    Object.entries(payload).map(([key, value]) => [key.charAt(0).toUpperCase() + key.slice(1), value]),
  )
}

/** A message's content with the field names of the company server's records. */
export function recordedContent({ type, payload }: { type: string; payload: unknown }) {
  if (type !== 'TIMCustomElem') return capitaliseKeys(payload)
  const { Description, Extension, ...rest } = capitaliseKeys(payload) as Record<string, unknown>
  return { ...rest, Desc: Description, Ext: Extension, Sound: '' }
}

const events: { [Kind in keyof CopiedEvents]: (source: CopiedEvents[Kind]) => EventRecord } = {
  messageCallback(message) {
    const { from, to, time, sequence, random } = message
    const common = {
      MsgBody: [{ MsgType: message.type, MsgContent: recordedContent(message) }],
      From_Account: from,
      MsgTime: time,
      OnlineOnlyFlag: message.isOnlineOnly ? 1 : 0,
      MsgSeq: sequence,
      Operator_Account: from,
    }
    if (message.conversationType === 'C2C')
      return {
        ...common,
        CallbackCommand: 'C2C.CallbackAfterSendMsg',
        MsgRandom: random,
        MsgKey: message.ID,
        SendMsgResult: 0,
        ErrorInfo: message.status,
        To_Account: to,
      }
    return {
      ...common,
      CallbackCommand: 'Group.CallbackAfterSendMsg',
      CloudCustomData: message.cloudCustomData,
      EventTime: time,
      MsgPriority: message.priority,
      Random: random,
      GroupId: to,
      Type: 'private',
    }
  },
  messageRevokeCallback({ conversationType, from, to, ID, time, sequence }) {
    if (conversationType === 'C2C')
      return {
        Operator_Account: from,
        CallbackCommand: 'C2C.CallbackAfterMsgWithDraw',
        From_Account: from,
        To_Account: to,
        MsgKey: ID,
      }
    return {
      Operator_Account: from,
      CallbackCommand: 'Group.CallbackAfterRecallMsg',
      EventTime: time,
      GroupId: to,
      MsgSeqList: [{ MsgSeq: sequence }],
      Type: 'private',
    }
  },
  createGroupCallback: ({ createTime, groupID, name, ownerID, type }) => ({
    CallbackCommand: 'Group.CallbackAfterCreateGroup',
    EventTime: createTime,
    GroupId: groupID,
    MemberList: members([ownerID]),
    Name: name,
    Operator_Account: ownerID,
    Owner_Account: ownerID,
    Type: type,
  }),
  groupEditCallback: ({ createTime, groupID, name, ownerID, type }) => ({
    CallbackCommand: 'Group.CallbackAfterGroupInfoChanged',
    EventTime: createTime,
    GroupId: groupID,
    Name: name,
    Operator_Account: ownerID,
    Type: type,
  }),
  joinGroupCallback: ({ successUserIDList, group }) => ({
    CallbackCommand: 'Group.CallbackAfterNewMemberJoin',
    EventTime: group.createTime,
    GroupId: group.groupID,
    JoinType: 'Invited',
    NewMemberList: members(successUserIDList),
    Operator_Account: group.ownerID,
    Type: group.type,
  }),
  deleteGruopMebberCallback: ({ group, userIDList, operatorID }) => ({
    CallbackCommand: 'Group.CallbackAfterMemberExit',
    EventTime: group.createTime,
    GroupId: group.groupID,
    ExitMemberList: members(userIDList),
    Operator_Account: operatorID,
    Type: group.type,
  }),
  quitGroupCallback: ({ operatorID, groupInfo, type }) => ({
    CallbackCommand: 'Group.CallbackAfterMemberExit',
    EventTime: Date.now(),
    ExitMemberList: members([operatorID]),
    ExitType: 'Quit',
    GroupId: groupInfo.groupID,
    Operator_Account: operatorID,
    Type: type,
  }),
}

export type CopiedEvent = keyof CopiedEvents

/** Converts a chat event to a copy for the company server. Returns an empty text for unknown events. */
export function serverCopyOf<Kind extends CopiedEvent = 'messageCallback'>(
  source: CopiedEvents[Kind],
  kind = 'messageCallback' as Kind,
) {
  const event = events[kind]?.(source)
  return (
    (event && {
      optPlatform: 'APP',
      callbackCommand: event.CallbackCommand,
      request: JSON.stringify(event),
    }) ??
    ''
  )
}
