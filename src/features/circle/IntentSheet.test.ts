// @vitest-environment jsdom
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import type { CirclePost } from '@/api/records/circle'
import { askToLeave } from '@/components/confirmLeave'
import { openIntentSheet } from './openIntentSheet'

const page = vi.hoisted(() => ({ backActions: [] as (() => boolean)[], element: {}, shown: {} }))
vi.mock('@/app/navigation/pageStack', () => ({
  onBack() {},
  usePage() {},
  userKey() {},
  topPage: () => page,
}))
vi.mock('@/components/confirmLeave', () => ({ askToLeave: vi.fn(async () => false) }))

it('asks before the back button closes it with a text', async () => {
  openIntentSheet({ repositoryId: 'post' } as CirclePost)
  await flushPromises()
  const field = document.querySelector('textarea')!
  field.value = '想合作'
  field.dispatchEvent(new Event('input'))
  page.backActions.at(-1)!()
  await flushPromises()
  expect(askToLeave).toHaveBeenCalledOnce()
  expect(document.querySelector('textarea')?.value).toBe('想合作')
})
