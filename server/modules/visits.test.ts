import { expect, it } from 'vitest'
import type { CrmVisit } from '../../src/api/records/crm'
import { approvalsOf } from '../approvals/approvals'
import { migrateVisits } from '../crm/migrateVisits'
import { visitsOf } from '../crm/visits'
import { noticesTo, openCompany } from '../testing'

async function openInvited() {
  const { as, services } = await openCompany()
  await services.jobQueue.settle()
  const invitation = noticesTo(services, 'linxm').find(({ customerName }) => customerName === '启明医疗')!
  return { as, services, userId: services.people.byUserName('linxm').userId, ...invitation }
}
type Invited = Awaited<ReturnType<typeof openInvited>>

const outing = { stime: '2030-03-06 14:00:00', etime: '2030-03-06 17:00:00', duration: 180, reason: '演示' }

it('accepts one answer from each person who is invited to a visit', async () => {
  const { as, services, userId, visitingRecordId, workflowId } = await openInvited()
  const answer = async (userName: string, confirmStatus: 1 | 2, fields = {}) => {
    const form = { visitingRecordId, peerPeopleId: userId, confirmStatus, confirmResult: '', ...fields }
    return (await as(userName).post('/visitingRecord/peersConfirm', form)).code
  }

  expect(await answer('sunrx', 2, { confirmResult: '有会' })).toBe(1001)
  expect(
    await answer('sunrx', 2, {
      confirmResult: '有会',
      peerPeopleId: services.people.byUserName('sunrx').userId,
    }),
  ).toBe(1001)
  expect(await answer('linxm', 2)).toBe(1001)
  // This approval belongs to the person who planned the visit.
  expect(await answer('linxm', 1, { workflowId })).toBe(1001)
  expect(await answer('linxm', 2, { confirmResult: '有会' })).toBe(1000)
  expect(await answer('linxm', 2, { confirmResult: '有会' })).toBe(1000)
  expect(await answer('linxm', 1, { workflowId })).toBe(1001)
})

it('creates one approval for each companion on a visit, from any phone, until it is rejected or withdrawn', async () => {
  const { as, services, userId, visitingRecordId, workflowId } = await openInvited()
  const { template } = approvalsOf(services).records.get(workflowId)!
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
  const notices = noticesTo(services, 'zhoumy').filter(({ extendTitle }) => extendTitle === '外出申请')
  expect(notices).toHaveLength(2)
})

it('refuses companions after the approval was withdrawn or deleted, or the planner has left', async () => {
  const { as, services, visitingRecordId, workflowId } = await openInvited()
  const { template } = approvalsOf(services).records.get(workflowId)!
  const ask = () =>
    as('linxm').post('/workflow/v1/addWorkflow', {
      workflowTemplateId: template.workflowTemplateId,
      extendTitle: '外出申请',
      visitingRecordId,
      outingRecordEditBo: outing,
    })
  const state = async () =>
    (await as('linxm').get(`/visitingRecord/visitingRecordDetail/${visitingRecordId}`)).data.status
  const liu = services.people.byUserName('liusy')
  for (const end of ['withdraw', 'remove'] as const) {
    approvalsOf(services)[end](liu, workflowId)
    expect((await ask()).msg).toBe('该拜访的申请已撤回或被驳回，无需同行')
    expect(await state()).toBe(4)
  }
  services.people.leave(liu.userId)
  expect((await ask()).msg).toBe('发起人已离职，无需同行')
})

it('plans a visit with its approval, which colleagues can read but not change', async () => {
  const { as, services } = await openCompany()
  const { people } = services
  const idOf = (userName: string) => people.byUserName(userName).userId
  const [liu, chen, sun] = ['liusy', 'chenyn', 'sunrx'].map(as)
  const customer = async (customerName: string) => {
    const search = { queryType: 5, customerName }
    const [{ customerId }] = (await liu.post('/customer/v1/customerPage', search)).data.list
    const { data } = await liu.get(`/customerPersonnel/customerPersonnels?customerId=${customerId}`)
    return { customerId, customerContactId: data[0].customerPersonnelId as string }
  }
  const [{ workflowTemplateId }] = (
    await liu.post('/workflow/template/v1/workflowTemplateCombo', { workflowTemplateName: '外出申请' })
  ).data
  const ask = async (by: typeof liu): Promise<string> => {
    const form = { workflowTemplateId, extendTitle: '外出申请', outingRecordEditBo: outing }
    return (await by.post('/workflow/v1/addWorkflow', form)).data
  }
  const [workflowId, others] = [await ask(liu), await ask(chen)]
  const visit = {
    ...(await customer('云帆教育')),
    startTime: outing.stime,
    endTime: outing.etime,
    peerPeopleIds: idOf('chenyn'),
    purpose: '看两个校区',
    addressType: 1,
    address: '南京市鼓楼区中山北路 200 号',
    latitude: 32.06,
    longitude: 118.78,
    workflowId,
  }
  const save = (by: typeof liu, fields = {}) => by.put('/visitingRecord/addOrUpd', { ...visit, ...fields })

  people.leave(idOf('hejs'))
  const refusals: [object, string][] = [
    [{ workflowId: others }, '请先发起外出或出差申请'],
    [{ endTime: '2030-03-06 13:59:00' }, '开始时间必须小于结束时间'],
    [{ peerPeopleIds: idOf('hejs') }, '同行人中有人已离职，请重新选择'],
    [{ peerPeopleIds: idOf('lusq') }, '同行人中有人已离职，请重新选择'],
    [{ customerContactId: (await customer('远山物流')).customerContactId }, '请选择该客户的联系人'],
  ]
  for (const [fields, msg] of refusals) expect(await save(liu, fields)).toMatchObject({ code: 1001, msg })

  const { data: visitingRecordId } = await save(liu, { purpose: '看校区' })
  // The response was lost, and the user has edited the purpose.
  expect((await save(liu)).data).toBe(visitingRecordId)
  // An edited visit may also have a new approval, even if a colleague has already agreed to come along.
  const { put } = liu.lossyForm()
  const [earlier, later] = [await ask(liu), await ask(liu)]
  const first = { ...visit, purpose: '弱网', peerPeopleIds: idOf('sunrx') }
  const { data: lost } = await put('/visitingRecord/addOrUpd', { ...first, workflowId: earlier })
  const agreement = { visitingRecordId: lost, peerPeopleId: idOf('sunrx'), confirmStatus: 1 }
  await sun.post('/visitingRecord/peersConfirm', { ...agreement, workflowId: await ask(sun) })
  await liu.get(`/workflow/v1/withdrawWorkflow/${earlier}`)
  expect((await put('/visitingRecord/addOrUpd', { ...first, workflowId: later })).data).toBe(lost)
  expect(visitsOf(services).records.get(lost)?.workflowId).toBe(later)
  visitsOf(services).records.remove(lost)
  expect(noticesTo(services, 'chenyn')).toContainEqual(
    expect.objectContaining({ visitingRecordId, customerName: '云帆教育', peerPeopleId: idOf('chenyn') }),
  )
  const come = { visitingRecordId, peerPeopleId: idOf('chenyn'), confirmStatus: 1, workflowId: others }
  expect((await chen.post('/visitingRecord/peersConfirm', come)).code).toBe(1000)
  // This approval now belongs to another visit.
  expect((await save(chen, { workflowId: others })).msg).toBe('该申请已用于其他拜访')

  const change = { visitingRecordId, purpose: '改期', peerPeopleIds: '' }
  for (const other of [chen, sun]) expect((await save(other, change)).msg).toBe('只有发起人可以修改拜访')
  expect((await save(liu, { visitingRecordId, result: '约好试用' })).data).toBe(visitingRecordId)
  const approvals = approvalsOf(services)
  approvals.withdraw(people.byUserName('chenyn'), others)
  const found: CrmVisit = (await sun.get(`/visitingRecord/visitingRecordDetail/${visitingRecordId}`)).data
  expect(found).toMatchObject({ purpose: '看两个校区', result: '约好试用', createBy: '刘思远', status: 1 })
  expect(found.visitingRecordPeerPeopleVoList).toMatchObject([{ confirmStatus: 1, status: 4 }])

  const purposes = async (query: object) =>
    (await sun.post('/visitingRecord/pageList', query)).data.list.map(({ purpose }: CrmVisit) => purpose)
  expect(await purposes({ createId: idOf('liusy') })).toEqual([
    '看两个校区',
    '演示 2.2 版',
    '看试用的两个校区',
  ])
  expect(await purposes({ peerPeopleId: idOf('chenyn') })).toEqual(['看两个校区'])
  expect(await purposes({ customerId: visit.customerId, purpose: '看两个' })).toEqual(['看两个校区'])
  expect(await purposes({ customerId: visit.customerId, purpose: '合同' })).toEqual([])
})

it.each([
  [
    'its approval is withdrawn',
    ({ as, workflowId }: Invited) => as('liusy').get(`/workflow/v1/withdrawWorkflow/${workflowId}`),
  ],
  [
    'who planned it leaves',
    ({ services: { people, jobQueue } }: Invited) => {
      people.leave(people.byUserName('liusy').userId)
      return jobQueue.settle()
    },
  ],
])('notifies companions who have agreed that the visit is cancelled when %s', async (_, end) => {
  const invited = await openInvited()
  const { as, services, userId, visitingRecordId, workflowId } = invited
  const { template } = approvalsOf(services).records.get(workflowId)!
  const { data: own } = await as('linxm').post('/workflow/v1/addWorkflow', {
    workflowTemplateId: template.workflowTemplateId,
    extendTitle: '外出申请',
    visitingRecordId,
    outingRecordEditBo: outing,
  })
  const come = { visitingRecordId, peerPeopleId: userId, confirmStatus: 1, workflowId: own }
  expect((await as('linxm').post('/visitingRecord/peersConfirm', come)).code).toBe(1000)
  await end(invited)
  const texts = services.db
    .prepare(`select payload from chat_message where payload like '%启明医疗的拜访已取消%' and receiver = ?`)
    .all(services.people.byUserName('linxm').userCode) as { payload: string }[]
  expect(texts.map(({ payload }) => payload)).toEqual([expect.stringContaining('外出申请仍然有效')])
})

it('adds customer, contact, purpose and kind of address to visits of earlier versions', async () => {
  const { services } = await openCompany()
  const { records } = visitsOf(services)
  for (const visit of records.list()) {
    const { customerId, customerContactId, purpose, addressType, result, latitude, longitude, ...kept } =
      visit
    const { customerName, personnelName } = visitsOf(services).get(
      services.people.byUserName('linxm'),
      visit.id,
    )
    const place = { latitude: String(latitude), longitude: String(longitude) }
    const earlier = { ...kept, ...place, customerName, personnelName } as unknown as typeof visit
    records.remove(visit.id)
    records.insert(earlier, { companyId: visit.companyId, ownerId: visit.createId }, visit.id)
    migrateVisits(services, visit.companyId)
    expect(records.get(visit.id)).toMatchObject({
      ...{ customerId, customerContactId, purpose, addressType, result, latitude, longitude },
    })
  }
})
