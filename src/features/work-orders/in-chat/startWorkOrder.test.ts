// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { reactive } from 'vue'
import type { Organization } from '@/app/people/organization'
import { TYPES, type ChatMessage, type GroupMember } from '@/chat/client/types'
import { titleOf } from '@/features/chat/messages/titleOf'
import { useOrganizationStore } from '@/stores/organization'
import { useSignedIn } from '@/stores/signedIn'
import type { ChatContext } from '@/features/chat/chatContext'
import { principalsOf, startWorkOrder } from './startWorkOrder'

const person = (id: string) => ({ id, code: `CG-${id}`, name: id, type: 3 })
const tree = [{ id: 'd', code: 'd', name: '研发', type: 2, sysDeptInfo: [person('1'), person('2')] }]

it.each([
  ['a colleague, who stays', 'CG-2', [], { principal: ['2'], fixed: true }],
  ['a visitor of the company: the user chooses', 'CG-9', [], { principal: [], fixed: false }],
  ['a stranger whose number holds the code', 'HC-8CG-7', [], { principal: ['7'], outsider: '宋佳宁' }],
  [
    'the others of a group that the organisation knows',
    'group',
    ['CG-1', 'CG-2', 'HC-7'],
    { principal: ['2'] },
  ],
])('assigns new work orders to %s', (_, to, members, principals) => {
  const people = {
    to,
    isGroup: members.length > 0,
    members: members.map(userID => ({ userID }) as GroupMember),
    conversation: { userProfile: { nick: '宋佳宁' } } as never,
  }
  const me = { userCode: 'CG-1', companyCode: 'CG' }
  expect(principalsOf(people, tree as unknown as Organization, me)).toEqual(principals)
})

it('assigns the members of a group even if they are still loading', async () => {
  useOrganizationStore().organizationList = tree as never
  useSignedIn().base = { user: { userCode: 'CG-1' } } as never
  const chat = reactive({ isGroup: true, members: [] as object[] })
  const started = startWorkOrder(chat as ChatContext, { type: 3, title: '周五发布新版本' })
  chat.members = [{ userID: 'CG-1' }, { userID: 'CG-2' }]
  await started
  expect(chat).toMatchObject({ newWorkOrder: { principal: ['2'] } })
})

it.each([
  ['approval', { sponsorName: '陈一诺', workflowTemplateName: '年假申请' }, '陈一诺发起的年假申请'],
  ['plan', { tabName: '计划', title: '2.2 版' }, '计划-2.2 版'],
  ['reply', { replyContent: '好的' }, '好的'],
  ['toString', {}, ''],
])('returns the text of a notice "%s"', (description, data, text) => {
  const payload = { description, data: JSON.stringify(data), extension: '' }
  expect(titleOf({ type: TYPES.CUSTOM, payload } as ChatMessage)).toBe(text)
})
