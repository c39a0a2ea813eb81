import { expect, it } from 'vitest'
import { noticeNames } from '../../src/chat/noticeKinds'
import { settings } from '../settings'
import { noticesTo, openCompany } from '../testing'

const path = '/development/notices'

it('sends all variants of a notice in the name of a person, with ids of existing records', async () => {
  const { as, services } = await openCompany()
  expect(await as().post(path, { to: 'zhaozx', from: 'chenyn', kind: 'workOrder' })).toMatchObject({
    data: 5,
  })
  const [notice] = noticesTo(services, 'zhaozx').filter(({ sendType }) => sendType === 5)
  const order = await as('zhaozx').get(`/workOrder/queryByWorkOrderDetailId/${notice.workOrderDetailId}`)
  expect(order.data.title).toBe(notice.title)
})

it('has samples of all kinds, also for groups', async () => {
  const { as } = await openCompany()
  const missing: string[] = []
  for (const kind of noticeNames)
    if (!(await as().post(path, { to: '客户端小组', from: 'chenyn', kind })).data) missing.push(kind)
  // Only earlier versions sent `agencyJob`.
  expect(missing, 'Their samples belong in `server/notices/`').toEqual(['agencyJob'])
  expect((await as().post(path, { to: 'nobody' })).code).toBe(1001)
})

it.each([{ host: '0.0.0.0' }, { publicUrl: 'https://office.example' }])(
  'sends nothing if others can reach the server: %j',
  async reachable => {
    const { as } = await openCompany({ settings: { ...settings, ...reachable } })
    expect((await as().post(path, {})).code).not.toBe(1000)
  },
)
