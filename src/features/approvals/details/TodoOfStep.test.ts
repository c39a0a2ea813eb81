// @vitest-environment jsdom
import { flushPromises, shallowMount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { sessionRecord } from '@/api/currentSession'
import type { ApprovalStep, TodoTemplate, WorkflowRecord } from '@/api/records/approvals'
import type { SessionRecord } from '@/api/records/session'
import { requestEvents } from '@/api/request'
import FormPopup from '@/components/dialogs/FormPopup.vue'
import TodoOfStep from './TodoOfStep.vue'

vi.mock('@/api/dictionaries')

it('restores the form after the session has ended, and creates only one to-do after a lost response', async () => {
  const keys: string[] = []
  vi.stubGlobal('fetch', (_: string, { headers }: { headers: Record<string, string> }) => {
    keys.push(headers['Idempotency-Key'].split(';')[0])
    return Promise.reject(new Error('no answer'))
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  sessionRecord.value = { user: { userCode: '1' } } as SessionRecord
  const open = () => shallowMount(TodoOfStep, { props: { approvalId: '7' } })
  const popupOf = (todo: ReturnType<typeof open>) => todo.getComponent(FormPopup).props()

  const first = open()
  const template = { agencyjobContent: '登记入库' } as TodoTemplate
  first.vm.showView(template, {} as WorkflowRecord, { workflowDetailId: '7-1' } as ApprovalStep)
  await flushPromises()
  await popupOf(first).save(() => {})
  requestEvents.emit('sessionOver', { token: '' })

  const { show, form, save } = popupOf(open())
  expect([show, form]).toMatchObject([true, template])
  Object.assign(form!, { agencyjobContent: '下单并登记入库' })
  await save(() => {})
  expect(keys).toEqual([keys[0], keys[0]])
})
