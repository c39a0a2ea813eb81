// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { isInUserData, localClear, localSave } from '@/platform/storage'
import { useChatStore } from './chat'
import { addDates } from './clockIn'
import { useOrganizationStore } from './organization'
import { getForUser } from './userStorage'
import { usePermissionStore } from './permission'
import { useSignedIn } from './signedIn'
import { useWorkOrderStore } from './workOrder'
import { pinia } from './pinia'

createApp({}).use(pinia)

const answers = new Map<string, unknown>()
beforeEach(() => {
  vi.stubGlobal(
    'fetch',
    async (url: string) => new Response(JSON.stringify(answers.get(new URL(url).pathname))),
  )
})

it.each([
  ['09:00 18:00 02:00', 'today today tomorrow'],
  ['22:00 02:00 06:00', 'today tomorrow tomorrow'],
  ['09:00 09:00 18:00', 'today tomorrow today'],
])('adds dates to the shift %s', (times, days) => {
  const points = addDates(
    times.split(' ').map(workDate => ({ workDate })),
    'today',
    'tomorrow',
  )
  expect(points.map(({ workDateAll }) => workDateAll.split(' ')[0]).join(' ')).toBe(days)
})

it('removes all data of a session', async () => {
  const signedIn = useSignedIn()
  const chat = useChatStore()
  const organization = useOrganizationStore()
  signedIn.setToken('first')
  answers.set('/api/todos/v1/organizing', { code: 1000, data: [{ id: '1', name: '晨光科技', type: 1 }] })
  await organization.fetchOrganizationList()
  expect(organization.organizationList).toHaveLength(1)
  chat.setList([{ conversationID: 'C2CCG-1' } as never])
  localStorage.setItem('permission', '{"CAMERA":1}')

  const runningRequest = organization.fetchOrganizationList()
  signedIn.clearBase()
  await Promise.race([runningRequest, new Promise(resolve => setTimeout(resolve, 50))])
  expect([signedIn.token, organization.organizationList, chat.conversationList]).toEqual(['', [], []])
  expect({ ...localStorage }).toEqual({ permission: '{"CAMERA":1}' })

  // The next session doesn't wait for a request of the previous one.
  signedIn.setToken('second')
  await organization.fetchOrganizationList()
  expect(organization.organizationList).toHaveLength(1)
})

it('stores a session record only with its own token, which another window may have replaced', () => {
  const signedIn = useSignedIn()
  signedIn.setToken('former')
  localSave('token', 'next')
  signedIn.setBase({ user: { userCode: 'CG-1' } } as never)
  expect(localStorage.getItem('base')).toBeNull()
  signedIn.clearBase()
})

it('moves data of earlier versions to the signed-in user', () => {
  const files = [{ fileUrl: 'kept/1/plan.zip' }]
  localSave('downloadFiles', files)
  useSignedIn().setBase({ user: { userCode: 'CG-1' } } as never)
  expect(getForUser('downloadFiles')).toEqual(files)
  expect(isInUserData('kept/1/')).toBe(true)
  localClear()
  expect(getForUser('downloadFiles')).toEqual(files)
})

it('loads the work order of a card again after a connection error', async () => {
  const store = useWorkOrderStore()
  const page = {}
  await store.loadCardOrder('7', page)
  expect(store.cardOrders).toEqual({ 7: null })
  answers.set('/api/workOrder/queryByWorkOrderDetailId/7', { code: 1000, data: { title: '巡检' } })
  await store.loadCardOrder('7', page)
  expect(store.cardOrders).toEqual({ 7: { title: '巡检' } })
})

it('explains a permission while the system asks for it', async () => {
  const permission = usePermissionStore()
  let answer: (stream: object) => void = () => {}
  const getUserMedia = () => new Promise<object>(resolve => (answer = resolve))
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  const asked = permission.requestPermissions('RECORD_AUDIO')
  const explanation = await vi.waitFor(() => {
    const dialog = document.querySelector<HTMLElement>('[role=dialog]')!
    expect(dialog.textContent).toContain('以便进行录音')
    return dialog
  })
  await vi.waitFor(() => {
    answer({ getTracks: () => [] })
    expect(explanation.style.display).toBe('none')
  })
  expect([await asked, permission.RECORD_AUDIO]).toEqual([1, true])
})
