import { expect, it } from 'vitest'
import { approvalsOf } from '../approvals/approvals'
import { noticesTo, openCompany } from '../testing'

async function openInvited() {
  const { as, services } = await openCompany()
  const invitation = noticesTo(services, 'linxm').find(({ customerName }) => customerName === '启明医疗')!
  return { as, services, userId: services.people.called('linxm').userId, ...invitation }
}

it('takes one answer from each person who is invited to a visit', async () => {
  const { as, services, userId, visitingRecordId, workflowId } = await openInvited()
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

it('has one approval for a companion, from whatever phone, until it is rejected or withdrawn', async () => {
  const { as, services, userId, visitingRecordId, workflowId } = await openInvited()
  const { template } = approvalsOf(services).records.get(workflowId)!
  const outing = { stime: '2030-03-06 14:00:00', etime: '2030-03-06 17:00:00', duration: 180, reason: '演示' }
  const ask = async (userName: string) =>
    (
      await as(userName).post('/workflow/v1/addWorkflow', {
        workflowTemplateId: template.workflowTemplateId,
        extendTitle: '外出申请',
        visitingRecordId,
        outingRecordEditBo: outing,
      })
    ).data
  expect(await ask('sunrx')).toBeUndefined()
  const first = await ask('linxm')
  expect(await ask('linxm')).toBe(first)
  await as('linxm').get(`/workflow/v1/withdrawWorkflow/${first}`)
  const second = await ask('linxm')
  expect(second).not.toBe(first)
  const come = { visitingRecordId, peerPeopleId: userId, confirmStatus: 1, workflowId: second }
  expect((await as('linxm').post('/visitingRecord/peersConfirm', come)).code).toBe(1000)
  expect(await ask('linxm')).toBe(second)
  const told = noticesTo(services, 'zhoumy').filter(({ extendTitle }) => extendTitle === '外出申请')
  expect(told).toHaveLength(2)
})
