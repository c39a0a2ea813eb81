import { expect, it } from 'vitest'
import { openCompany } from '../testing'

it('takes one answer from each person who is invited to a visit', async () => {
  const { as, services } = await openCompany()
  const { userId, userCode } = services.people.called('linxm')
  const row = services.db
    .prepare(`select payload from chat_message where receiver = ? and payload like '%customVisit%'`)
    .get(userCode) as { payload: string }
  const { visitingRecordId, workflowId } = JSON.parse(JSON.parse(row.payload).data)
  const answer = async (userName: string, confirmStatus: 1 | 2, fields = {}) => {
    const form = { visitingRecordId, peerPeopleId: userId, confirmStatus, confirmResult: '', ...fields }
    return (await as(userName).post('/visitingRecord/peersConfirm', form)).code
  }

  expect(await answer('sunrx', 2, { confirmResult: '有会' })).toBe(1001)
  expect(
    await answer('sunrx', 2, { confirmResult: '有会', peerPeopleId: services.people.called('sunrx').userId }),
  ).toBe(1001)
  expect(await answer('linxm', 2)).toBe(1001)
  // The approval is the inviter's, not one's own.
  expect(await answer('linxm', 1, { workflowId })).toBe(1001)
  expect(await answer('linxm', 2, { confirmResult: '有会' })).toBe(1000)
  expect(await answer('linxm', 2, { confirmResult: '有会' })).toBe(1000)
  expect(await answer('linxm', 1, { workflowId })).toBe(1001)
})
