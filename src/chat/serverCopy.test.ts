import { expect, it } from 'vitest'
import type { ChatMessage } from './client/types'
import { serverCopyOf } from './serverCopy'

const message = (fields: object) =>
  ({
    ID: 'm1',
    conversationType: 'C2C',
    from: 'CG-1',
    to: 'CG-2',
    time: 1700000000,
    sequence: 7,
    random: 99,
    priority: 'Normal',
    status: 'success',
    isOnlineOnly: false,
    type: 'TIMTextElem',
    payload: { text: '你好' },
    ...fields,
  }) as ChatMessage

const copy = (fields: object) => {
  const payload = serverCopyOf(message(fields))
  return payload && { ...payload, request: JSON.parse(payload.request) as Record<string, unknown> }
}

it('copies a message between two people', () => {
  const made = serverCopyOf(message({}))
  expect(made).toEqual({
    optPlatform: 'APP',
    callbackCommand: 'C2C.CallbackAfterSendMsg',
    request:
      '{"MsgBody":[{"MsgType":"TIMTextElem","MsgContent":{"Text":"你好"}}],"From_Account":"CG-1",' +
      '"MsgTime":1700000000,"OnlineOnlyFlag":0,"MsgSeq":7,"Operator_Account":"CG-1",' +
      '"CallbackCommand":"C2C.CallbackAfterSendMsg","MsgRandom":99,"MsgKey":"m1","SendMsgResult":0,' +
      '"ErrorInfo":"success","To_Account":"CG-2"}',
  })
})

it('copies a message to a group', () => {
  const made = copy({ conversationType: 'GROUP', to: 'g1' })
  expect(made).toMatchObject({
    callbackCommand: 'Group.CallbackAfterSendMsg',
    request: { GroupId: 'g1', Type: 'private', EventTime: 1700000000, MsgPriority: 'Normal', Random: 99 },
  })
  expect(made && made.request).not.toHaveProperty('CloudCustomData')
})

it.each([
  [
    'a business notice',
    { type: 'TIMCustomElem', payload: { data: '{"id":1}', description: 'approval', extension: '' } },
    '{"Data":"{\\"id\\":1}","Desc":"approval","Ext":"","Sound":""}',
  ],
  [
    'a merged history',
    { type: 'TIMRelayElem', payload: { title: '聊天记录', messageList: [{ nick: '林' }] } },
    '{"Title":"聊天记录","MessageList":[{"nick":"林"}]}',
  ],
])('uses the field names of the server for %s', (_, fields, content) => {
  const made = copy(fields)
  const [element] = (made && made.request.MsgBody) as { MsgContent: object }[]
  expect(JSON.stringify(element.MsgContent)).toBe(content)
})

it('reports removed members', () => {
  const group = { groupID: 'g1', createTime: 5, ownerID: 'CG-1', type: 'Work' } as never
  const made = serverCopyOf(
    { group, userIDList: ['a', 'b', 'c'], operatorID: 'CG-1' },
    'deleteGruopMebberCallback',
  )
  expect(made && JSON.parse(made.request).ExitMemberList).toHaveLength(3)
  expect(serverCopyOf(group, 'somethingElse' as never)).toBe('')
})
