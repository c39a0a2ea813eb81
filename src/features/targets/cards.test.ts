// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import type { Component } from 'vue'
import { getv2TargetDetails } from '@/api/targets'
import { openPage, topPage } from '@/app/navigation/pageStack'
import { chat } from './cards.chat'

vi.mock('@/api/targets')
vi.mock('@/app/toasts')
vi.mock('@/app/navigation/pageStack', () => ({ openPage: vi.fn(), topPage: vi.fn() }))

it('opens no page from a notice if the user has left the chat in the meantime', async () => {
  vi.mocked(getv2TargetDetails).mockResolvedValue({ data: { title: '服务端接口' } } as never)
  const info = { type: 2, targetPlanId: '1' }
  const card = mount(chat.cards!.newTargetPlan as Component, { props: { info } })
  vi.mocked(topPage).mockReturnValueOnce({} as never)
  await card.get('button').trigger('click')
  await flushPromises()
  expect(getv2TargetDetails).toHaveBeenCalled()
  expect(openPage).not.toHaveBeenCalled()
})
