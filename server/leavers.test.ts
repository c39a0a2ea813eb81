import { expect, it } from 'vitest'
import { inherit, leaversOf, migrations } from './leavers'
import { Records } from './storage/records'
import { openCompany, textsTo } from './testing'

it('passes open records of a leaver on to the superior, with a single message', async () => {
  const { as, services } = await openCompany()
  const { people, db } = services
  const records = new Records<{ title: string; open: boolean }>(db, 'trial', { fields: ['open'] })
  const [zhao, lin, chief] = ['zhaozx', 'linxm', 'chenyn'].map(people.byUserName.bind(people))
  people.accounts.change(zhao.userId, { superiorId: lin.userId })
  people.accounts.change(lin.userId, { superiorId: chief.userId })
  inherit(services, '盘点', records, { openRecords: { where: { open: true } } })

  const addRecord = (open: boolean) =>
    records.insert({ title: '仓库', open }, { companyId: zhao.companyId, ownerId: zhao.userId }).id
  const [openId, closedId] = [addRecord(true), addRecord(false)]
  await as('zhaozx').del('/sys/monitor/v1/online/logoutAndDel')
  expect(records.get(openId)?.createId).toBe(lin.userId)
  expect(records.ids({ ownerId: lin.userId })).toEqual([openId])
  expect(records.get(closedId)?.createId).toBe(zhao.userId)
  expect(people.user(zhao.userId)?.nickName).toBe('赵子轩（已离职）')

  const texts = db
    .prepare(`select payload from chat_message where receiver = ? and payload like '%继续处理%'`)
    .all(lin.userCode) as { payload: string }[]
  expect(texts).toHaveLength(1)
  expect(texts[0].payload).toMatch(/赵子轩已离职，其工作由您继续处理：.*盘点1个/)
  await as('linxm').del('/sys/monitor/v1/online/logoutAndDel')
  expect(records.get(openId)?.createId).toBe(chief.userId)
})

it('sends no second message when the migrations of a newer server version look for more records', async () => {
  const { as, services } = await openCompany()
  for (const userName of ['chenyn', 'liusy']) await as(userName).del('/sys/monitor/v1/online/logoutAndDel')
  await services.jobQueue.settle()
  const messages = () =>
    ['linxm', 'huangyt'].map(userName =>
      textsTo(services, userName).filter(text => text.includes('由您继续处理')),
    )
  const once = messages()
  expect(once.map(({ length }) => length)).toEqual([1, 1])
  for (const step of Object.values(migrations)) step(services)
  await services.jobQueue.settle()
  expect(messages()).toEqual(once)
})

it('leaves records alone that others have taken over before their job runs', async () => {
  const { as, services } = await openCompany()
  const zhao = services.people.byUserName('zhaozx')
  const records = new Records<{ title: string }>(services.db, 'trial')
  const passedOnIds: string[] = []
  inherit(services, '盘点', records, {
    passOn({ id }, successor) {
      passedOnIds.push(id)
      for (const other of records.ids()) records.handOver(other, successor)
    },
  })
  for (const title of ['仓库', '机房'])
    records.insert({ title }, { companyId: zhao.companyId, ownerId: zhao.userId })
  await as('zhaozx').del('/sys/monitor/v1/online/logoutAndDel')
  await services.jobQueue.settle()
  expect(passedOnIds).toHaveLength(1)
})

it('asks people who have given work to a leaver to reassign it', async () => {
  const { as, services } = await openCompany()
  const [lin, huang, ma] = ['linxm', 'huangyt', 'mawj'].map(name => services.people.byUserName(name))
  const period = { startTime: '2026-01-01 00:00:00', endTime: '2099-01-31 23:59:59' }
  const target = {
    ...period,
    targetAmount: 1,
    sprintAmount: 2,
    dareAmount: 3,
    amountUnit: 1,
    amountProportion: 50,
  }
  const rest = { content: '招聘', createSubtarget: 1, isNeedCheck: 2 }
  const part = { ...target, ...rest, title: '校招', headUserId: ma.userId }
  // The person in charge of a target can choose somebody else for its subtarget.
  const whole = { ...target, ...rest, title: '招聘', headUserId: huang.userId, subTargetPlans: [part] }
  expect(await as('linxm').post('/targetplanv2/targetplan', whole)).toMatchObject({ code: 1000 })
  for (const content of ['整理档案', '核对名单'])
    await as('linxm').post('/todos/v1/add', {
      content,
      sender: lin.userId,
      reciever: ma.userId,
      demandStartTime: period.startTime,
      demandEndTime: period.endTime,
    })

  await as('mawj').del('/sys/monitor/v1/online/logoutAndDel')
  await services.jobQueue.settle()
  const told = ({ userCode }: typeof lin) =>
    (
      services.db
        .prepare(
          `select payload from chat_message where receiver = ? and payload like '%已离职%' order by seq`,
        )
        .all(userCode) as { payload: string }[]
    ).map(({ payload }) => (JSON.parse(payload) as { text: string }).text)
  expect(told(lin)).toHaveLength(2)
  expect(told(lin)).toContain('马文静（已离职），请转派其负责的工单事项：“核对名单”、“整理档案”')
  expect(told(huang)).toEqual(['马文静（已离职），请更换其目标的负责人：“校招”'])
})

it('requires a rule for each kind of record with several people, for when one of them leaves', async () => {
  const { services } = await openCompany()
  const { db, people } = services
  const { kinds, taskKinds } = leaversOf(services)
  const involvements = db
    .prepare(
      `select distinct id, person, owner, records.kind, data from involved_people
        join records on records.id = record where person <> owner and role <> ''`,
    )
    .all() as { id: string; person: string; owner: string; kind: string; data: string }[]
  const everybody = people.accounts.ids()
  const inherited = new Set(
    everybody.flatMap(leaver => kinds.flatMap(({ openRecordIdsOf }) => openRecordIdsOf(leaver))),
  )
  const reassigned = new Set(
    everybody.flatMap(leaver =>
      taskKinds.flatMap(({ tasksOf }) =>
        tasksOf(leaver).map(({ assignerId, title }) => [leaver, assignerId, title].join()),
      ),
    ),
  )
  const isGiven = ({ person, owner, data }: (typeof involvements)[0]) =>
    Object.values(JSON.parse(data) as object).some(title => reassigned.has([person, owner, title].join()))
  /** Returns the kinds of which no record matches. */
  const kindsWithout = (fits: (record: (typeof involvements)[0]) => boolean) => {
    const known = new Set(involvements.filter(fits).map(({ kind }) => kind))
    return [...new Set(involvements.map(({ kind }) => kind))].filter(kind => !known.has(kind)).sort()
  }

  expect(
    kindsWithout(({ id }) => inherited.has(id)),
    'Pass these records on with `inherit`, or add the kind here if they keep their owner',
  ).toEqual([
    'approval',
    'knowledge-space',
    // Steps and progress are passed on with their project or target.
    'project-step',
    'report',
    'target-progress',
    // Future visits are cancelled.
    'visit',
  ])
  // Handlers of `people.onLeave` find somebody else for these.
  const replaced = ['approval', 'article', 'contract', 'customer', 'order', 'project', 'quotation']
  const takePart = ['knowledge-space', 'meeting', 'report', 'visit']
  expect(
    kindsWithout(isGiven),
    'Have these records reassigned with `askToReassign`, or add the kind here if that is not necessary',
  ).toEqual([...replaced, 'project-step', 'target-progress', ...takePart].sort())
})
