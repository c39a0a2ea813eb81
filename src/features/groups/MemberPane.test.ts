// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { openPage } from '@/app/navigation/pageStack'
import type { GroupMember } from '@/chat/client/types'
import { useChatStore } from '@/stores/chat'
import MemberPane from './MemberPane.vue'

vi.mock('@/app/navigation/pageStack', () => ({ openPage: vi.fn() }))

it('shows the three members with the longest names, and opens a chat that returns to the group', async () => {
  const members = ['陈一诺', '林', '欧阳明远', '赵子'].map((nick, index) => ({
    userID: `CG-${index}`,
    nick,
    nameCard: nick === '林' ? '林总监（研发）' : '',
    avatar: '',
    role: 'Member',
    joinTime: 0,
  })) as GroupMember[]
  useChatStore().setGroupUserList(members)
  const pane = mount(MemberPane, { props: { groupId: 'team' } })
  const shown = pane.findAll('.member')
  expect(shown.map(member => member.get('.van-ellipsis').text())).toEqual([
    '林总监（研发）',
    '欧阳明远',
    '陈一诺',
  ])

  await shown[1].trigger('click')
  expect(useChatStore().chatId).toBe('C2CCG-2')
  expect(openPage).toHaveBeenCalledWith('/subPackages/TUI-Chat/chat', { backGroupID: 'team' })
})
