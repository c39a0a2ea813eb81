// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { useChatContext } from '../chatContext'
import PinnedList from './PinnedList.vue'

vi.mock('@/api/chat', () => ({ topMsgDel: () => new Promise(() => {}) }))
vi.mock('../chatContext')

it('hides an unpinned message at once, and also if a late response still has it', async () => {
  const pins = ['1', '2', '3'].map(id => ({ id }))
  const chat = reactive({ pins })
  vi.mocked(useChatContext).mockReturnValue(chat as unknown as ReturnType<typeof useChatContext>)
  const ChatTabPopup = { template: '<div><slot /></div>' }
  const list = mount(PinnedList, { global: { stubs: { ChatTabPopup } } })
  await list.findAll('button')[1].trigger('click')
  expect(list.findAll('article')).toHaveLength(2)
  chat.pins = [...pins]
  await nextTick()
  expect(list.findAll('article')).toHaveLength(2)
})
