// @vitest-environment jsdom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, expect, it, vi } from 'vitest'
import type { PushNotice } from '@/api/records/push'
import { openNotice } from '@/chat/pushNotices'
import { useChatStore } from '@/stores/chat'
import NoticeBanner from './NoticeBanner.vue'

vi.mock('@/chat/pushNotices', () => ({ isAlreadyVisible: () => false, openNotice: vi.fn() }))
enableAutoUnmount(afterEach)

function open() {
  vi.useFakeTimers()
  const chat = useChatStore()
  chat.notices = ['1', '2'].map(messageID => ({ messageID, extras: {} }) as PushNotice)
  const banner = mount(NoticeBanner, { attachTo: document.body, global: { stubs: { transition: false } } })
  return { button: banner.get('button'), shown: () => chat.notices.map(({ messageID }) => messageID) }
}

it('does not open the next notice when the mouse swipes one away', async () => {
  const { button, shown } = open()
  await button.trigger('pointerdown', { clientY: 90 })
  await button.trigger('pointermove', { clientY: 50 })
  await button.trigger('pointerup', { clientY: 50 })
  button.element.click()
  expect(shown()).toEqual(['2'])
  expect(openNotice).not.toHaveBeenCalled()
})

it('does not suppress the next click after a swipe with the finger, such as that of the Enter key', async () => {
  const { button } = open()
  for (const [type, clientY] of [
    ['pointerdown', 90],
    ['pointermove', 50],
    ['pointerup', 50],
  ] as const)
    await button.trigger(type, { clientY, pointerType: 'touch' })
  const onClick = vi.fn()
  document.body.addEventListener('click', onClick, { once: true })
  document.body.click()
  expect(onClick).toHaveBeenCalled()
})

it('still disappears by itself if the mouse is released beside it', async () => {
  const { button, shown } = open()
  await button.trigger('pointerdown', { clientY: 90 })
  await button.trigger('pointerleave', { clientY: 150 })
  vi.advanceTimersByTime(4000)
  expect(shown()).toEqual(['2'])
})
