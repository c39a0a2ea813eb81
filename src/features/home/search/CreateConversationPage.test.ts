// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import CreateConversationPage from './CreateConversationPage.vue'

const answers = vi.hoisted((): (() => void)[] => [])
vi.mock('@/api/people', () => ({
  searchUser: ({ phoneNumber }: { phoneNumber: string }) =>
    new Promise(resolve => answers.push(() => resolve({ data: [{ userName: `张${phoneNumber}` }] }))),
}))
vi.mock('@/app/navigation/pageStack', () => ({ usePage() {} }))

it('finds the person of the corrected number while the wrong one is still being sought', async () => {
  const page = mount(CreateConversationPage)
  for (const number of ['1', '2']) {
    await page.get('input').setValue(number)
    await page.get('.action').trigger('click')
  }
  for (const answer of answers.toReversed()) answer()
  await flushPromises()
  expect(page.text()).toContain('张2')
})
