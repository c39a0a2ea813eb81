import { expect, it } from 'vitest'
import { callText } from './callText'

it.each([
  [1, {}, { call_end: 0 }, '通话时长：00:00'],
  [1, {}, { call_end: 3725 }, '通话时长：01:02:05'],
  [1, { groupID: '7' }, { call_end: 60 }, '结束群聊'],
  [1, {}, { data: { cmd: 'switchToAudio' } }, '切换语音通话'],
  [1, {}, { call_end: -1 }, '发起通话'],
  [3, {}, {}, '已接听'],
  [5, { groupID: '7', inviteeList: ['a', 'b'] }, {}, 'A、B 无应答'],
  [5, {}, {}, '无应答'],
  [9, {}, {}, ''],
])('describes step %d of a call with %j and %j: %s', (actionType, fields, detail, text) => {
  expect(callText({ actionType, detail, ...fields }, account => account.toUpperCase())).toBe(text)
})
