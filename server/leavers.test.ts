import { expect, it } from 'vitest'
import { inherit, leaversOf, steps } from './leavers'
import { Records } from './records'
import { openCompany, textsTo } from './testing'

it('gives what is open of a leaver to the next one up, who is told of it once', async () => {
  const { as, services } = await openCompany()
  const { people, db } = services
  const records = new Records<{ title: string; open: boolean }>(db, 'trial', { fields: ['open'] })
  const [zhao, lin, chief] = ['zhaozx', 'linxm', 'chenyn'].map(people.called.bind(people))
  people.accounts.change(zhao.userId, { superiorId: lin.userId })
  people.accounts.change(lin.userId, { superiorId: chief.userId })
  inherit(services, '盘点', records, { open: { where: { open: true } } })

  const keep = (open: boolean) =>
    records.insert({ title: '仓库', open }, { company: zhao.companyId, owner: zhao.userId }).id
  const [open, over] = [keep(true), keep(false)]
  await as('zhaozx').del('/sys/monitor/v1/online/logoutAndDel')
  expect(records.get(open)?.createId).toBe(lin.userId)
  expect(records.ids({ owner: lin.userId })).toEqual([open])
  expect(records.get(over)?.createId).toBe(zhao.userId)
  expect(people.user(zhao.userId)?.nickName).toBe('赵子轩（已离职）')

  const texts = db
    .prepare(`select payload from chat_message where receiver = ? and payload like '%继续处理%'`)
    .all(lin.userCode) as { payload: string }[]
  expect(texts).toHaveLength(1)
  expect(texts[0].payload).toMatch(/赵子轩已离职，其工作由您继续处理：.*盘点1个/)
  await as('linxm').del('/sys/monitor/v1/online/logoutAndDel')
  expect(records.get(open)?.createId).toBe(chief.userId)
})

it('tells nobody again of what they go on with when a newer version looks for more', async () => {
  const { as, services } = await openCompany()
  for (const userName of ['chenyn', 'liusy']) await as(userName).del('/sys/monitor/v1/online/logoutAndDel')
  const told = () =>
    ['linxm', 'huangyt'].map(userName =>
      textsTo(services, userName).filter(text => text.includes('由您继续处理')),
    )
  const once = told()
  expect(once.map(({ length }) => length)).toEqual([1, 1])
  for (const step of Object.values(steps)) step(services)
  await services.agenda.settle()
  expect(told()).toEqual(once)
})

it('leaves to others what they have taken over from a leaver before its turn came', async () => {
  const { as, services } = await openCompany()
  const zhao = services.people.called('zhaozx')
  const records = new Records<{ title: string }>(services.db, 'trial')
  const given: string[] = []
  inherit(services, '盘点', records, {
    give({ id }, successor) {
      given.push(id)
      for (const other of records.ids()) records.handOver(other, successor)
    },
  })
  for (const title of ['仓库', '机房'])
    records.insert({ title }, { company: zhao.companyId, owner: zhao.userId })
  await as('zhaozx').del('/sys/monitor/v1/online/logoutAndDel')
  await services.agenda.settle()
  expect(given).toHaveLength(1)
})

it('asks who has given something to a leaver to find another one', async () => {
  const { as, services } = await openCompany()
  const [lin, huang, ma] = ['linxm', 'huangyt', 'mawj'].map(name => services.people.called(name))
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
  // The head of the one above can choose another head.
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
  await services.agenda.settle()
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

it('knows what becomes of the records of several people when one of them leaves', async () => {
  const { services } = await openCompany()
  const { db, people } = services
  const { kinds, tasks } = leaversOf(services)
  const shared = db
    .prepare(
      `select distinct id, person, owner, records.kind, data from involved_people
        join records on records.id = record where person <> owner and role <> ''`,
    )
    .all() as { id: string; person: string; owner: string; kind: string; data: string }[]
  const everybody = people.accounts.ids()
  const inherited = new Set(everybody.flatMap(leaver => kinds.flatMap(({ ofLeaver }) => ofLeaver(leaver))))
  const given = new Set(
    everybody.flatMap(leaver =>
      tasks.flatMap(({ of }) => of(leaver).map(({ giver, title }) => [leaver, giver, title].join())),
    ),
  )
  const isGiven = ({ person, owner, data }: (typeof shared)[0]) =>
    Object.values(JSON.parse(data) as object).some(title => given.has([person, owner, title].join()))
  /** Those with no record that fits. */
  const kindsWithout = (fits: (record: (typeof shared)[0]) => boolean) => {
    const known = new Set(shared.filter(fits).map(({ kind }) => kind))
    return [...new Set(shared.map(({ kind }) => kind))].filter(kind => !known.has(kind)).sort()
  }

  expect(
    kindsWithout(({ id }) => inherited.has(id)),
    'Who goes on with them when their maker leaves? Say it with `inherit`, or here that they stay as they are',
  ).toEqual([
    'approval',
    'knowledge-space',
    // They go with their project or target.
    'project-step',
    'report',
    'target-progress',
    // Those to come are called off.
    'visit',
  ])
  // They find another one by themselves: in `people.onLeave`, or with their audits.
  const replaced = ['approval', 'article', 'contract', 'customer', 'order', 'project', 'quotation']
  const takePart = ['knowledge-space', 'meeting', 'report', 'visit']
  expect(
    kindsWithout(isGiven),
    'Who finds another one when somebody in charge leaves? Say it with `giveBack`, or here that nobody has to',
  ).toEqual([...replaced, 'project-step', 'target-progress', ...takePart].sort())
})
