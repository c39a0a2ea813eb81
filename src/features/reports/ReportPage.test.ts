// @vitest-environment jsdom
import { flushPromises, shallowMount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { getReportDetailsApi } from '@/api/report'
import { closeOrGoBack } from '@/app/navigation/pageStack'
import RecordComments from '@/components/comments/RecordComments.vue'
import PageFrame from '@/components/PageFrame.vue'
import ReportPage from './ReportPage.vue'

vi.mock('@/api/report')
vi.mock(import('@/app/navigation/pageStack'), async importOriginal => ({
  ...(await importOriginal()),
  closeOrGoBack: vi.fn(),
  usePage: () => ({ record: { path: '/common_packages/Report/index' } }) as never,
}))

it('lets a reader go back after a comment, even before the comments have loaded again', async () => {
  const report = { id: '7', createId: '1', commentInfo: [], voucher: [] }
  vi.mocked(getReportDetailsApi).mockResolvedValue({ data: report } as never)
  const page = shallowMount(ReportPage, {
    props: { id: '7' },
    global: { renderStubDefaultSlot: true },
  })
  await flushPromises()
  const goBack = page.getComponent(PageFrame).props('back') as () => unknown
  const comments = page.getComponent(RecordComments)
  comments.vm.$emit('sent', { type: 1, content: '收到', voucher: [] })
  goBack()
  expect(closeOrGoBack).not.toHaveBeenCalled()
  comments.vm.$emit('sent', { type: 1, content: '辛苦大家了', voucher: [] })
  goBack()
  expect(closeOrGoBack).toHaveBeenCalled()
})
