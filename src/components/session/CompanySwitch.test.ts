// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import CompanySwitch from './CompanySwitch.vue'
import { switchCompany } from './sessionFlow'

let page = 'tabs'
let nextPage: string
vi.mock('@/app/navigation/pageStack', () => ({ onBack() {}, usePage() {}, topPage: () => page }))
vi.mock('./sessionFlow')
vi.mock('@/api/session', () => ({
  async chckHasMultipleCompany() {
    page = nextPage
    return { data: [{ companyId: '1' }, { companyId: '2' }] }
  },
}))
vi.mock('@/stores/signedIn', () => ({ useSignedIn: () => ({ user: { companyId: 1 } }) }))

it.each([
  ['tabs', 1],
  ['report', 0],
])('switches only on the page with the button, since all are closed: %s', async (shown, switches) => {
  ;[page, nextPage] = ['tabs', shown]
  vi.mocked(switchCompany).mockClear()
  const slots = {
    default: '<template #default="{ changeCompany }"><button @click="changeCompany" /></template>',
  }
  await mount(CompanySwitch, { slots }).get('button').trigger('click')
  await flushPromises()
  expect(switchCompany).toHaveBeenCalledTimes(switches)
})
