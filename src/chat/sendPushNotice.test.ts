// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { useSignedIn } from '@/stores/signedIn'
import type { ChatClient, ChatMessage } from './client/types'
import { pushNoticeRequest } from './sendPushNotice'

const members = ['CG-1', 'CG-2', 'CG-1-3'].map(userID => ({ userID }))
const client = {
  getGroupMemberList: async () => ({ code: 0, data: { memberList: members } }),
  getGroup: async () => ({ code: 0, data: { group: { name: '产品组' } } }),
} as unknown as ChatClient

const noticeFor = (fields: object) =>
  pushNoticeRequest(client, {
    conversationType: 'C2C',
    ID: 'm1',
    to: 'CG-1-3',
    from: 'CG-1',
    nick: '林晓明',
    type: 'TIMTextElem',
    payload: { text: '开会了' },
    ...fields,
  } as ChatMessage)

it('sends a notice to the receiver, or to the other members of the group', async () => {
  useSignedIn().setBase({ user: { userCode: 'CG-1' } } as never)
  expect(await noticeFor({})).toEqual({
    alias: ['CG_1_3'],
    extras: '{"conversationType":"C2C","to":"CG-1-3","from":"CG-1"}',
    msgContent: '',
    msgTitle: '林晓明',
    notificationTitle: '开会了',
    messageID: 'm1',
  })
  expect(await noticeFor({ conversationType: 'GROUP', to: 'g1' })).toMatchObject({
    alias: ['CG_2', 'CG_1_3'],
    msgTitle: '产品组群聊',
    notificationTitle: '林晓明：开会了',
  })
})

const custom = (description: string, data = '{}') => ({
  type: 'TIMCustomElem',
  payload: { description, data, extension: '' },
})
it.each([
  [{ payload: { text: '' } }, '发来了一条消息'],
  [{ type: 'TIMSoundElem', payload: {} }, '发来了一条消息'],
  [custom('approval'), '发来了工作流消息'],
  [custom('newKind'), '发来了一条消息'],
  [custom('yunPan', '{"filePath":"/a/b.PNG"}'), '发来了一张图片'],
  [custom('yunPan', '{"filePath":"/a/b.mp4"}'), '发来了一条视频'],
  [custom('yunPan', '{"filePath":"/a/b.pdf"}'), '发来了一份文件'],
])('describes %j as "%s"', async (fields, text) => {
  expect((await noticeFor(fields)).notificationTitle).toBe(text)
})
