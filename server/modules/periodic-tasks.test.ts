import { expect, it, vi } from 'vitest'
import { toTimestamp } from '../../src/app/formatting/dateMath'
import { settings } from '../settings'
import { noticesTo, openCompany } from '../testing'

/** A Wednesday. */
let clock = toTimestamp('2025-03-05 09:00:30')
const now = () => clock
const at = (moment: string) => (clock = toTimestamp(moment))

const once = {
  content: '交周报',
  timeType: 5,
  cronExpression: '2025-03-05 09:00:00',
  timeObj: { list: [], time: '', month: '' },
  remindMethod: '1',
  remindedType: 1,
  executeMethod: 1,
  executeNumber: '',
  isSchedule: '0',
  annex: '[]',
  status: 0,
}
const weekly = {
  ...once,
  timeType: 4,
  cronExpression: 'whatever stood there',
  timeObj: { list: [1], time: '09:00', month: '' },
}

async function open(changed: Partial<typeof settings> = {}) {
  const { as, services } = await openCompany({ now, settings: { ...settings, ...changed } })
  const { people } = services
  const companyId = people.byUserName('linxm').companyId
  const user = (name: string) => ({ userId: people.byUserName(name).userId })
  const remindersFor = (name: string) =>
    noticesTo(services, name).filter(({ description }) => description === 'periodic_task_reminded')
  const department = (name: string) => ({ deptId: people.departments.find({ where: { name } })!.id })
  return { as, services, people, companies: [{ companyId }], user, remindersFor, department }
}

it('reminds everybody who is in the department at that time, and counts the reminders', async () => {
  at('2025-03-05 09:00:30')
  const { as, people, department, remindersFor, services } = await open()
  const before = remindersFor('sunrx').length
  const { data: periodicTaskId } = await as('linxm').post('/periodictask', {
    ...weekly,
    content: '交周报\n<b>今天</b>',
    linkUrl: '/subPackages/report/index',
    remindedType: 2,
    remindedDepts: [department('研发中心')],
    executeMethod: 2,
    executeNumber: '2',
  })
  const read = async () => (await as('linxm').get(`/periodictask/${periodicTaskId}`)).data
  expect(await read()).toMatchObject({
    cronExpression: '2025-03-10 09:00:00',
    remindedDepts: [{ deptName: '研发中心' }],
    remindedUserNames: '研发中心',
    userName: '林小满',
  })

  people.leave(people.byUserName('wujj').userId)
  people.accounts.change(people.byUserName('huangyt').userId, department('客户端组'))
  at('2025-03-10 09:00:01')
  await services.jobQueue.settle()
  for (const name of ['linxm', 'chenyn', 'sunrx', 'huangyt'])
    expect(remindersFor(name).at(-1)).toEqual({
      description: 'periodic_task_reminded',
      content: '交周报<br>&lt;b&gt;今天&lt;/b&gt;',
      linkUrl: '/subPackages/report/index',
    })
  expect(remindersFor('zhoumy').filter(({ content }) => content.startsWith('交周报'))).toEqual([])
  expect(remindersFor('wujj').filter(({ content }) => content.startsWith('交周报'))).toEqual([])

  // Although several Mondays have passed, only one reminder is sent.
  at('2025-03-31 12:00:00')
  expect(await read()).toMatchObject({ status: 1 })
  at('2025-04-30 12:00:00')
  await services.jobQueue.settle()
  expect(remindersFor('sunrx')).toHaveLength(before + 2)

  // When a task is turned on again, its count of reminders restarts. Other changes in this request are ignored.
  const record = await read()
  const { scheduleId } = record
  await as('linxm').put('/periodictask', { ...record, remindedDepts: [], content: '旧的内容', status: 0 })
  expect(await read()).toMatchObject({ status: 0, scheduleId, remindedUserNames: '研发中心' })
  for (const monday of ['2025-05-05', '2025-05-12', '2025-05-19']) {
    at(`${monday} 09:00:00`)
    await services.jobQueue.settle()
  }
  expect(remindersFor('sunrx')).toHaveLength(before + 4)
  expect(remindersFor('sunrx').at(-1)!.content).toContain('交周报')
})

it('reminds at once if the time has just passed, and refuses times that are long ago', async () => {
  at('2025-03-05 09:00:30')
  const { as, companies, remindersFor } = await open()
  const lin = as('linxm')
  const form = { ...once, remindedCompanies: companies }
  const before = remindersFor('hejs').length
  const { data: periodicTaskId } = await lin.post('/periodictask', form)
  expect(remindersFor('hejs')).toHaveLength(before + 1)
  const sent = (await lin.get(`/periodictask/${periodicTaskId}`)).data
  expect(sent).toMatchObject({ status: 1, cronExpression: '2025-03-05 09:00:00' })
  // Turning this task on again would remind people twice.
  const again = { ...form, periodicTaskId, content: '交周报和日报' }
  expect(await lin.put('/periodictask', { ...sent, status: 0 })).toMatchObject({ msg: '请选择触发时间' })
  expect(await lin.put('/periodictask', { ...again, status: 2 })).toMatchObject({ code: 1000 })
  expect(await lin.put('/periodictask', again)).toMatchObject({ msg: '请选择触发时间' })
  expect(remindersFor('hejs')).toHaveLength(before + 1)

  const draft = { ...form, status: 2, cronExpression: '2025-03-05 07:59:00' }
  expect(await lin.post('/periodictask', { ...draft, status: 0 })).toMatchObject({ msg: '请选择触发时间' })
  const { data: draftId } = await lin.post('/periodictask', draft)
  const record = (await lin.get(`/periodictask/${draftId}`)).data
  expect(await lin.put('/periodictask', { ...record, status: 0 })).toMatchObject({ msg: '请选择触发时间' })
  expect(remindersFor('hejs')).toHaveLength(before + 1)
})

const shared = await open()
it.each([
  ['no day', { ...weekly, timeObj: { ...weekly.timeObj, list: [] } }, '请选择触发时间'],
  ['a day that no week has', { ...weekly, timeObj: { ...weekly.timeObj, list: [31] } }, '请选择触发时间'],
  ['no month', { ...weekly, timeType: 1 }, '请选择触发时间'],
  ['no moment', { ...once, cronExpression: '' }, '请选择触发时间'],
  ['nobody to remind', { ...weekly, remindedType: 3, remindedUsers: [] }, '请选择被提醒的公司、部门或成员'],
  [
    'another company',
    { ...weekly, remindedCompanies: [{ companyId: '1' }] },
    '请选择被提醒的公司、部门或成员',
  ],
  ['no number of times', { ...weekly, executeMethod: 2 }, '请输入执行次数'],
  ['no way to remind', { ...weekly, remindMethod: '' }, '请选择提醒方式'],
  ['blanks', { ...weekly, content: ' ' }, '请填写内容'],
])('refuses a task with %s', async (_, form, msg) => {
  at('2025-03-05 09:00:30')
  const task = { remindedCompanies: shared.companies, ...form }
  expect(await shared.as('linxm').post('/periodictask', task)).toMatchObject({ code: 1001, msg })
})

it('keeps one task when its edited form is resubmitted, until it has reminded somebody', async () => {
  at('2025-03-05 09:00:30')
  const { as, companies } = await open()
  const lin = as('linxm')
  const form = lin.lossyForm()
  const save = (task: object) => form.post('/periodictask', { ...task, remindedCompanies: companies })
  for (const content of ['写周报', '写周报和总结']) await save({ ...weekly, content })
  const { list } = (await lin.get('/periodictask/list?title=写周报')).data
  expect(list.map(({ content }: { content: string }) => content)).toEqual(['写周报和总结'])
  await save({ ...once, content: '马上提醒' })
  expect((await save(weekly)).code).toBe(1001)
})

it('prints text messages on the console, but only if nobody else can reach the server', async () => {
  at('2025-03-05 09:00:30')
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const here = await open()
  const [before, lin] = [here.remindersFor('chenyn').length, here.as('linxm')]
  const form = { ...once, remindedType: 3, remindedUsers: [here.user('chenyn')], remindMethod: '2' }
  await lin.post('/periodictask', form)
  expect(log).toHaveBeenCalledWith('13800000003 的短信：交周报')
  await lin.post('/periodictask', { ...form, remindMethod: '1,2' })
  expect(log).toHaveBeenCalledTimes(2)
  expect(here.remindersFor('chenyn')).toHaveLength(before + 1)

  const beyond = await open({ host: '0.0.0.0' })
  const there = beyond.as('linxm')
  const users = { remindedUsers: [beyond.user('chenyn')] }
  expect(await there.post('/periodictask', { ...form, ...users })).toMatchObject({
    msg: '短信服务未开通，请联系管理员',
  })
  await there.post('/periodictask', { ...form, ...users, remindMethod: '1,2' })
  expect(beyond.remindersFor('chenyn')).toHaveLength(before + 1)
  expect(log).toHaveBeenCalledTimes(2)
  log.mockRestore()
})

it('shows tasks only to their creators and to administrators, with filters for text, day and status', async () => {
  at('2025-03-05 23:30:00')
  const { as, user, services } = await open()
  const [chen, lin, boss] = ['chenyn', 'linxm', 'zhoumy'].map(as)
  const members = ['chenyn', 'zhaozx', 'sunrx'].map(user)
  const { data: id } = await chen.post('/periodictask', {
    ...weekly,
    remindedType: 3,
    remindedUsers: members,
  })
  const find = async (query: string, who = boss) =>
    (await who.get(`/periodictask/list?title=周报&${query}`)).data.total
  expect(await find('', chen)).toBe(1)
  expect(await find('', lin)).toBe(0)
  expect(await find('startTime=2025-03-05 00:00:00&endTime=2025-03-05 23:59:59&status=0')).toBe(1)
  expect(await find(`endTime=2025-03-05&createUserId=${user('chenyn').userId}`)).toBe(1)
  expect(await find('startTime=2025-03-06')).toBe(0)
  expect(await find('endTime=2025-03-04')).toBe(0)
  expect(await find('status=1')).toBe(0)
  expect(await find(`createUserId=${user('linxm').userId}`)).toBe(0)

  const list = async (name = '') =>
    (await boss.get(`/periodictask/remindeduser/list?periodicTaskId=${id}&userName=${name}`)).data.list
  const [zhao] = await list('赵')
  expect(zhao.userName).toBe('赵子轩')
  const taken = `/periodictask/remindeduser/${zhao.periodicTaskRemindedUserId}`
  for (const answer of [lin.get(`/periodictask/${id}`), lin.del(taken), lin.del(`/periodictask/${id}`)])
    expect(await answer).toMatchObject({ code: 1001 })
  const visitor = as('lusq')
  expect(await visitor.post('/periodictask', weekly)).toMatchObject({ code: 1001 })
  expect((await visitor.get('/getInfo')).data.user.isVisitor).toBe(true)
  await boss.del(taken)
  expect(await list()).toHaveLength(2)

  // Without anybody to remind, a task is off and can't be turned on.
  const alone = { ...weekly, content: '晨会', remindedType: 3, remindedUsers: [user('sunrx')] }
  const { data: other } = await chen.post('/periodictask', alone)
  services.people.leave(user('sunrx').userId)
  at('2025-03-10 09:00:00')
  expect((await boss.get(`/periodictask/${other}`)).data.status).toBe(1)
  for (const { periodicTaskRemindedUserId } of await list())
    await boss.del(`/periodictask/remindeduser/${periodicTaskRemindedUserId}`)
  const { data: task } = await boss.get(`/periodictask/${id}`)
  expect(task.status).toBe(1)
  expect(await boss.put('/periodictask', { ...task, status: 0 })).toMatchObject({ code: 1001 })

  await boss.del(`/periodictask/${id}`)
  expect(await find('')).toBe(0)
  const waiting = services.db.prepare('select 1 from agenda where subject = ?').all(id)
  expect(waiting).toEqual([])
})
