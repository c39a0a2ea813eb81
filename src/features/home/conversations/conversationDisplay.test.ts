// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { sessionRecord } from '@/api/currentSession'
import type { SessionRecord } from '@/api/records/session'
import { TYPES, type Conversation } from '@/chat/client/types'
import { mentionPrefix, conversationPreview, timeLabel } from './conversationDisplay'

sessionRecord.value = { user: { userCode: 'CG-2' } } as SessionRecord

const notice = (description: string, data = '{}') => ({
  type: TYPES.CUSTOM,
  payload: { description, data, extension: '' },
  messageForShow: '[自定义消息]',
})
const recalled = { ...notice('approval'), isRevoked: true, nick: '赵子轩', fromAccount: 'CG-4' }
const zhao = { type: TYPES.C2C, userProfile: { userID: 'CG-4', nick: '赵子轩' } }

it.each([
  ['a business notice', notice('approval'), {}, '工作流消息待你查看'],
  [
    'an own notice',
    { ...notice('approval', '{"sponsorName":"林小满","workflowTemplateName":"请假"}'), fromAccount: 'CG-2' },
    {},
    '[工作流处理] 林小满发起的请假',
  ],
  ['a new work order', notice('workOrder_remind', '{"detailVo":{"title":"巡检"}}'), {}, '[工单] 巡检'],
  ['a kind that nobody knows', notice('constructor'), {}, '[自定义消息]'],
  ['a shared file', notice('yunPan', '{"fileType":"PDF"}'), {}, '[PDF文档]'],
  ['a shared file of another type', notice('yunPan', '{"fileType":"pptx"}'), {}, '[文件]'],
  ['an answer', notice('reply', '{"replyContent":"好的"}'), {}, '好的'],
  ['unreadable data', notice('reply', '{'), {}, '[自定义消息]'],
  ['a new group', notice('', 'group_create'), {}, '欢迎各位群友'],
  ['a recall in a group', recalled, { type: TYPES.GROUP }, '赵子轩撤回了一条消息'],
  ['a recall of someone with a remark', recalled, { ...zhao, remark: '小赵' }, '小赵撤回了一条消息'],
  ['an own recall', { ...recalled, fromAccount: 'CG-2' }, zhao, '你撤回了一条消息'],
])('shows a preview of %s', (_, lastMessage, conversation, text) => {
  expect(conversationPreview({ ...conversation, lastMessage } as unknown as Conversation)).toBe(text)
})

const { AT_ME, AT_ALL, AT_ALL_AND_ME } = TYPES
it.each([
  [[], ''],
  [[AT_ME], '[有人@我] '],
  [[AT_ME, AT_ALL], '[有人@我][@所有人] '],
  [[AT_ALL, AT_ME], '[@所有人][有人@我] '],
  [[AT_ME, AT_ALL_AND_ME], '[@所有人][有人@我] '],
])('shows mentions %j as "%s"', (kinds, text) => {
  const groupAtInfoList = kinds.map(kind => ({ atTypeArray: [kind] })) as Conversation['groupAtInfoList']
  expect(mentionPrefix({ groupAtInfoList })).toBe(text)
})

it.each([
  ['2025-03-05 08:07', '08:07'],
  ['2025-03-04 23:59', '昨天'],
  ['2025-03-03 00:00', '前天'],
  ['2025-03-02 23:59', '3月2日'],
])('shows %s as "%s" on 5 March 2025', (time, label) => {
  expect(timeLabel(new Date(time).getTime() / 1000, new Date('2025-03-05 09:00'))).toBe(label)
})
