import { setTimeout } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import type { AgencyJobItem } from '../../src/api/records/todos'
import { Records } from '../storage/records'
import { addStaff } from '../../tests/largeCompany'
import { noticesTo, openCompany, textsTo } from '../testing'
import { TodoRows } from '../todos/rows'
import { migrations } from './todos'

const start = new Date('2025-03-05T10:00').getTime()
const hour = 3600_000

async function openTodos() {
  let clock = start
  const { services, as } = await openCompany({ now: () => clock })
  const idOf = (userName: string) => services.people.byUserName(userName).userId

  function phone(userName: string) {
    const api = as(userName)
    const list = async (search: object = {}): Promise<AgencyJobItem[]> =>
      (await api.post('/todos/v1/agencyJobMergeList', { pageSize: 100, ...search })).data.data.list
    return {
      ...api,
      list,
      task: async (content = '写发布说明') => (await list({ content }))[0],
      hints: () => noticesTo(services, userName).flatMap(({ hint }) => hint ?? []),
      add: (to: string[], more: object = {}, { post } = api) =>
        post('/todos/v1/add', {
          content: '写发布说明',
          sender: idOf(userName),
          reciever: to.map(idOf).join(),
          demandStartTime: '2025-03-05 10:00:00',
          demandEndTime: '2025-03-05 18:00:00',
          status: 4,
          schedule: 80,
          ...more,
        }),
      report: (jobId: string, schedule: number, status = 2, more: object = {}) =>
        api.put('/todos/v1/edit', { jobId, schedule, status, ...more }),
      set: (jobId: string, status: 4 | 6, scores: object = {}) =>
        api.put('/todos/v1/updAgencyStatus', { jobId: [jobId], status, ...scores }),
    }
  }
  return { services, idOf, phone, wait: (hours: number) => (clock += hours * hour) }
}

it('notifies the receivers of a to-do, and its sender of their reports', async () => {
  const { phone, idOf, services } = await openTodos()
  const [lin, chen, wu, he] = ['linxm', 'chenyn', 'wujj', 'hejs'].map(phone)
  await lin.add(['chenyn', 'wujj'])
  expect(chen.hints()).toEqual(['您有新的工单'])

  const task = await lin.task()
  const [own, others] = task.agencyJobMergeVos
  expect(own).toMatchObject({ reciever: idOf('chenyn'), status: 1, schedule: 0 })
  await chen.report(own.jobId, 100, 2, { content: '别的内容', score: 5 })
  expect(lin.hints()).toEqual(['工单待复核'])
  expect(await chen.set(own.jobId, 6, { score: 5 })).toMatchObject({ code: 1001 })
  expect(await lin.set(others.jobId, 6)).toMatchObject({ code: 1001 })
  expect(await lin.set(own.jobId, 6, { score: 5 })).toMatchObject({ code: 1000 })
  expect(await chen.report(own.jobId, 50)).toMatchObject({ msg: '工单已复核' })
  expect((await wu.get(`/todos/v1/getInfo/${own.jobId}`)).data).toMatchObject({
    ...{ content: '写发布说明', status: 6, score: 5, reciever: idOf('chenyn') },
    userList: [{ nickName: '陈一诺' }, { nickName: '吴俊杰' }],
  })

  // Receivers may remind each other. Other people can't even see the to-do.
  const remind = { jobId: others.jobId, desc: '今天要发' }
  expect(await wu.post('/todos/v1/remind', remind)).toMatchObject({ code: 1001 })
  expect(await chen.post('/todos/v1/remind', remind)).toMatchObject({ code: 1000 })
  expect(wu.hints()).toEqual(['您有新的工单', '请尽快处理工单'])
  expect(await he.post('/todos/v1/remind', remind)).toMatchObject({ code: 1001 })
  expect(await he.get(`/todos/v1/getInfo/${own.jobId}`)).toMatchObject({ code: 1001 })
  expect(await he.task()).toBeUndefined()
  services.people.leave(idOf('wujj'))
  expect(await lin.post('/todos/v1/remind', remind)).toMatchObject({ msg: '负责人已离职' })
})

it('shortens long texts in reminders', async () => {
  const { phone, services } = await openTodos()
  await phone('linxm').add(['chenyn'], { content: '😀'.repeat(300) })
  expect(noticesTo(services, 'chenyn').at(-1)).toMatchObject({
    info: `内容：${'😀'.repeat(200)}…`,
    desc: '--',
  })
})

it('marks a to-do as overdue after its end, until its sender changes the time', async () => {
  const { phone, wait } = await openTodos()
  const [lin, chen, wu] = ['linxm', 'chenyn', 'wujj'].map(phone)
  await lin.add(['chenyn', 'wujj'])
  const [own] = (await lin.task()).agencyJobMergeVos
  await chen.report(own.jobId, 50)
  wait(8)
  const statuses = async () => (await lin.task()).agencyJobMergeVos.map(({ status }) => status)
  expect(await statuses()).toEqual([5, 5])
  for (const { hints } of [lin, chen, wu]) expect(hints().at(-1)).toBe('工单已逾期')

  const task = { ...(await lin.task()), agencyJobMergeVos: undefined }
  const demandEndTime = new Date(start + 30 * hour).toISOString()
  expect(await chen.put('/todos/v1/agencyJobMergeBatchUpd', { ...task, demandEndTime })).toMatchObject({
    code: 1001,
  })
  await lin.put('/todos/v1/agencyJobMergeBatchUpd', { ...task, demandEndTime, description: '延到明天' })
  expect(await statuses()).toEqual([2, 1])
  for (const { hints } of [chen, wu]) expect(hints().at(-1)).toBe('要求时间已修改')
  expect(await lin.task()).toMatchObject({ demandEndTime: '2025-03-06 16:00:00', description: '延到明天' })
  wait(30)
  expect(await statuses()).toEqual([5, 5])
})

it('keeps a to-do cancelled or finished for a receiver, until the sender continues it', async () => {
  const { phone } = await openTodos()
  const [lin, chen] = ['linxm', 'chenyn'].map(phone)
  await lin.add(['chenyn'])
  const [{ jobId }] = (await lin.task()).agencyJobMergeVos
  const status = async () => (await lin.task()).agencyJobMergeVos[0].status
  await lin.set(jobId, 4)
  expect(await chen.report(jobId, 100)).toMatchObject({ msg: '工单已取消' })
  await chen.report(jobId, 30, 4)
  expect(await status()).toBe(4)
  await lin.report(jobId, 0, 2, { oldStatus: 4 })
  expect(await status()).toBe(2)
  expect(chen.hints().slice(1)).toEqual(['工单已取消', '请继续处理工单'])
  // The sender's page shows an outdated status, so nothing changes.
  await chen.report(jobId, 100)
  await lin.report(jobId, 30, 2, { oldStatus: 2 })
  expect(await status()).toBe(3)
  // The sender continues a to-do that the receiver has finished.
  await lin.report(jobId, 100, 2, { oldStatus: 3 })
  expect(await status()).toBe(2)
  expect(chen.hints().at(-1)).toBe('请继续处理工单')
  await lin.add(['linxm'], { content: '自己做' })
  const own = async () => (await lin.task('自己做')).agencyJobMergeVos[0]
  await lin.report((await own()).jobId, 100, 3)
  await lin.report((await own()).jobId, 100, 2, { oldStatus: 3 })
  expect(await own()).toMatchObject({ status: 2, schedule: 100 })
  // Earlier versions of the app can report a to-do as finished with less than 100 %.
  await chen.report(jobId, 40, 3)
  expect((await lin.task()).agencyJobMergeVos[0]).toMatchObject({ status: 3, schedule: 100 })
})

it('lets the sender add people once, and remove people who have not begun', async () => {
  const { phone, idOf, services } = await openTodos()
  const [lin, chen] = ['linxm', 'chenyn'].map(phone)
  await lin.add(['chenyn'])
  const task = await lin.task()
  const more = { ...task, reciever: [idOf('chenyn'), idOf('lusq')].join(), status: 1, voucher: '' }
  expect(await chen.post('/todos/v1/add', more)).toMatchObject({ code: 1001 })
  await lin.post('/todos/v1/add', more)
  const { jobIds, agencyJobMergeVos } = await lin.task()
  expect(agencyJobMergeVos.map(({ recieverName }) => recieverName)).toEqual(['陈一诺', '陆思齐'])
  expect(phone('lusq').hints()).toContain('您有新的工单')
  expect((await lin.post('/todos/v1/findRecieverByCondition', task)).data).toHaveLength(2)

  await chen.report(jobIds[0], 10)
  expect(await lin.del(`/todos/v1/remove/${jobIds.join()}`)).toMatchObject({
    msg: '相关负责人已有进度，无法删除！',
  })
  expect(await chen.del(`/todos/v1/remove/${jobIds[1]}`)).toMatchObject({ code: 1001 })
  await lin.del(`/todos/v1/remove/${jobIds[1]}`)
  const texts = ['lusq', 'chenyn'].map(name => textsTo(services, name))
  expect(texts).toEqual([['工单“写发布说明”已删除，无需继续处理'], []])
  // Cancelling the to-do for the removed person fails, and the other receiver keeps it.
  expect(await lin.set(jobIds[1], 4)).toMatchObject({ code: 1001 })
  expect((await lin.task()).agencyJobMergeVos).toMatchObject([{ jobId: jobIds[0], status: 2 }])
  await chen.report(jobIds[0], 0, 1)
  await lin.del(`/todos/v1/remove/${jobIds[0]}`)
  expect(await lin.task()).toBeUndefined()
})

it('shows the files of the task to its first receivers, until they add their own', async () => {
  const { phone, idOf } = await openTodos()
  const [lin, chen] = ['linxm', 'chenyn'].map(phone)
  const voucher = JSON.stringify([
    { uid: 1, name: 'a.jpg', url: `/files/${'0'.repeat(32)}.jpg`, type: '', fileUrl: '' },
  ])
  await lin.add(['chenyn', 'wujj'], { voucher })
  await lin.post('/todos/v1/add', { ...(await lin.task()), reciever: idOf('hejs'), voucher: '' })
  const { jobIds } = await lin.task()
  await chen.report(jobIds[0], 10, 2, { voucher: '' })
  const shown = await Promise.all(
    jobIds.map(async id => (await lin.get(`/todos/v1/getInfo/${id}`)).data.voucher),
  )
  expect(shown).toEqual(['', voucher, ''])
})

it('supports thousands of receivers', async () => {
  const { phone, services } = await openTodos()
  addStaff(services)
  const staff = services.people.inCompany(services.people.byUserName('linxm').companyId)
  const lin = phone('linxm')
  const last = phone(staff.at(-1)!.userName)
  await lin.add(staff.map(({ userName }) => userName))
  expect(last.hints()).toEqual(['您有新的工单'])

  // To-dos only contain their first 50 receivers and the user, but the statuses of all.
  const task = await last.task()
  const own = task.agencyJobMergeVos.at(-1)!
  expect(task.agencyJobMergeVos).toHaveLength(51)
  expect(own.reciever).toBe(staff.at(-1)!.userId)
  await last.report(own.jobId, 100)
  expect(await lin.task()).toMatchObject({ recieverCount: staff.length, statuses: [1, 3] })
  expect((await lin.get(`/todos/v1/getInfo/${own.jobId}`)).data.userList).toHaveLength(51)
  expect((await last.post('/todos/v1/findRecieverByCondition', task)).data).toHaveLength(staff.length)
  const all = `/todos/v1/remove/${task.jobIds.join()}`
  expect(await lin.del(all)).toMatchObject({ msg: '相关负责人已有进度，无法删除！' })
  await last.report(own.jobId, 0, 1)
  await last.del(all)
  expect(await lin.task()).toBeDefined()
  await lin.del(all)
  expect(await lin.task()).toBeUndefined()
})

it('reads the tasks of a list one by one, while the response is sent', async () => {
  const { as, app, services } = await openCompany()
  const { token, post } = as('linxm')
  const { userId } = services.people.byUserName('linxm')
  const times = { demandStartTime: '2025-03-05 10:00:00', demandEndTime: '2025-03-05 18:00:00' }
  for (let index = 0; index < 10; index++)
    await post('/todos/v1/add', {
      content: '给大家',
      description: '长'.repeat(20_000),
      sender: userId,
      reciever: userId,
      ...times,
    })
  const shown = vi.spyOn(TodoRows.prototype, 'show')
  const request = { method: 'POST', headers: { Authorization: token }, body: '{"content":"给大家"}' }
  const answer = await app.request('/api/todos/v1/agencyJobMergeList', request)
  await setTimeout(100)
  expect(shown.mock.calls.length).toBeLessThan(10)
  expect((await answer.json()).data.data).toMatchObject({ total: 10, list: { length: 10 } })

  // The client disconnects.
  shown.mockClear()
  await (await app.request('/api/todos/v1/agencyJobMergeList', request)).body!.cancel()
  await setTimeout(100)
  expect(shown.mock.calls.length).toBeLessThan(10)
})

it('lets the receiver of a quick note convert it to a work order', async () => {
  const { phone } = await openTodos()
  const [lin, chen] = ['linxm', 'chenyn'].map(phone)
  const note = await chen.task('置顶消息超过十条')
  const jobId = note.jobIds[0]
  const work = { jobId, content: note.content, type: 1, demandStartTime: '2025-03-05 10:00:00' }
  await chen.put('/todos/v1/flashNoteEdit', { jobId, content: '置顶消息超过十条时显示数字' })
  expect(
    await chen.put('/todos/v1/flashNoteEdit', { ...work, demandEndTime: work.demandStartTime }),
  ).toMatchObject({
    msg: '请选择结束时间',
  })
  // The first response is lost, and the user chooses another end time.
  const form = chen.lossyForm()
  for (const day of ['06', '07'])
    await form.put('/todos/v1/flashNoteEdit', { ...work, demandEndTime: `2025-03-${day} 10:00:00` })
  expect(await lin.task('置顶消息超过十条')).toMatchObject({
    ...{ type: 1, content: '置顶消息超过十条时显示数字', demandEndTime: '2025-03-07 10:00:00' },
    agencyJobMergeVos: [{ status: 1 }],
  })
  expect(await chen.put('/todos/v1/flashNoteEdit', { jobId, content: '' })).toMatchObject({ code: 1001 })

  // The form is submitted again with the id of a to-do that only its sender may change.
  const { data: foreign } = await lin.add(['chenyn'], { content: '核对发票' })
  await form.put('/todos/v1/flashNoteEdit', { ...work, jobId: foreign, demandEndTime: '2025-03-08 10:00:00' })
  expect(await lin.task('核对发票')).not.toMatchObject({ demandEndTime: '2025-03-08 10:00:00' })
})

it('filters tasks by other people and by status', async () => {
  const { phone, idOf, services } = await openTodos()
  const [lin, chen] = ['linxm', 'chenyn'].map(phone)
  await lin.add(['chenyn', 'wujj'])
  await chen.report((await lin.task()).jobIds[0], 100)
  await chen.add(['linxm'], { content: '看一下合并请求' })
  const contents = async (search: object) =>
    (await lin.list(search)).map(({ content }) => content).filter(text => /发布说明|合并请求/.test(text))

  const [work, request] = ['写发布说明', '看一下合并请求']
  const chatWithId = idOf('wujj')
  for (const [search, found] of [
    [{}, [request, work]],
    [{ showType: 2 }, [work]],
    [{ showType: 3 }, [request]],
    [{ status: 3 }, [work]],
    [{ showType: 3, status: 1 }, [request]],
    [{ showType: 4, chatWithId }, [work]],
    [{ showType: 4, chatWithId: '' }, []],
    [{ showType: 4, chatWithId: idOf('linxm') }, [request]],
    [{ showType: 4, chatWithId: idOf('linxm'), status: 3 }, []],
    [{ showType: 4, chatWithCode: services.people.byUserName('chenyn').userCode }, [request, work]],
    [{ showType: 6, excludedObjectId: idOf('chenyn') }, [work]],
    [{ showType: 6, excludedObjectId: [idOf('chenyn'), chatWithId].join() }, []],
  ] as const)
    expect([search, await contents(search)]).toEqual([search, found])

  // Wu only sees his own status: he hasn't finished this to-do, but Chen has.
  expect(await phone('wujj').list({ status: 3, content: work })).toEqual([])
  const { data } = await phone('wujj').post('/todos/v1/agencyGroupByStatus', { showType: 3, status: 3 })
  expect(data).toMatchObject({ noStarted: 1, completed: 0 })
})

it('lets the AI helper for work orders find to-dos, but only for the people involved', async () => {
  const { phone, services } = await openTodos()
  await phone('linxm').add(['chenyn'])
  const find = async (userName: string) =>
    (await services.search.find('发布说明写好了吗', services.people.byUserName(userName), ['工单'])).find(
      ({ title }) => title === '写发布说明',
    )
  // Named once, as the sender: names after the facts would look like people who have to act.
  expect((await find('chenyn'))?.content.match(/林小满/g)).toHaveLength(1)
  expect(await find('wujj')).toBeUndefined()
})

it('keeps one to-do when its edited form is resubmitted, until somebody has begun', async () => {
  const { phone, services } = await openTodos()
  const [lin, chen, wu] = ['linxm', 'chenyn', 'wujj'].map(phone)
  const form = { ...lin, ...lin.lossyForm() }
  await lin.add(['chenyn'], {}, form)
  await lin.add(['chenyn', 'wujj'], { content: '写公告' }, form)
  const { data: jobId } = await lin.add(['wujj'], { content: '写发布说明和公告' }, form)
  expect((await lin.list({ content: '写发布说明' })).map(({ content }) => content)).toEqual([
    '写发布说明和公告',
  ])
  expect(await chen.task()).toBeUndefined()
  expect([chen.hints(), wu.hints()]).toEqual([['您有新的工单'], ['您有新的工单']])
  expect(textsTo(services, 'chenyn')).toContain('工单“写公告”已删除，无需继续处理')
  await wu.report(jobId, 100)
  expect(await lin.add(['wujj'], {}, form)).toMatchObject({ code: 1001 })
  const reviewing = lin.lossyForm()
  for (const score of [3, 5]) {
    const review = { jobId: [jobId], status: 6, score }
    expect(await reviewing.put('/todos/v1/updAgencyStatus', review)).toMatchObject({ code: 1000 })
  }
})

it('passes the open to-dos of a leaver on to the successor', async () => {
  const { phone, idOf, services } = await openTodos()
  const [lin, chen, wu] = ['linxm', 'chenyn', 'wujj'].map(phone)
  await chen.add(['wujj'])
  await chen.add(['wujj'], { content: '清空回收站' })
  await chen.add(['chenyn'], { content: '写日记' })
  const [{ jobId: cancelled }] = (await chen.task('清空回收站')).agencyJobMergeVos
  await chen.set(cancelled, 4)
  const [{ jobId }] = (await chen.task()).agencyJobMergeVos
  await wu.report(jobId, 100)
  services.people.leave(idOf('chenyn'))
  await services.jobQueue.settle()
  expect((await lin.list({ showType: 2, status: 3 })).map(({ content }) => content)).toContain('写发布说明')
  for (const content of ['清空回收站', '写日记']) expect(await lin.task(content)).toBeUndefined()
  expect(await lin.set(jobId, 6)).toMatchObject({ code: 1000 })
})

it('passes a leaver’s note on to the successor once it becomes a work order', async () => {
  const { phone, idOf, services } = await openTodos()
  const [lin, wu] = ['linxm', 'wujj'].map(phone)
  const note = { content: '换投影仪灯泡', type: 2 }
  await phone('chenyn').add(['wujj', 'zhaozx'], note)
  services.people.leave(idOf('chenyn'))
  await services.jobQueue.settle()
  expect(await lin.task(note.content)).toBeUndefined()

  const [jobId] = (await wu.task(note.content)).jobIds
  const form = wu.lossyForm()
  for (const day of ['06', '07'])
    await form.put('/todos/v1/flashNoteEdit', {
      ...{ ...note, jobId, type: 1 },
      demandStartTime: '2025-03-05 10:00:00',
      demandEndTime: `2025-03-${day} 10:00:00`,
    })
  expect(textsTo(services, 'linxm').filter(text => text.includes(note.content))).toEqual([
    '陈一诺（已离职）的闪记“换投影仪灯泡”已转为工单，由您继续处理',
  ])
  await wu.report(jobId, 100)
  expect(lin.hints()).toEqual(['工单待复核'])
  expect(await lin.set(jobId, 6)).toMatchObject({ code: 1000 })
})

it('shows which to-dos the user has marked', async () => {
  const { phone } = await openTodos()
  const [lin, chen] = ['linxm', 'chenyn'].map(phone)
  await lin.add(['chenyn'])
  const [businessId] = (await lin.task()).jobIds
  await lin.post('/marked/key/v1/add', { businessId, content: '写发布说明', source: 1, type: 'agencyJob' })
  expect((await lin.task()).agencyJobMergeVos[0].isEmphasis).toBe(1)
  expect((await chen.task()).agencyJobMergeVos[0].isEmphasis).toBe(0)
})

it('converts to-dos of approvals from earlier versions, and notifies nobody', async () => {
  const { phone, idOf, services } = await openTodos()
  const { companyId } = services.people.byUserName('linxm')
  const todo = {
    ...{ content: '下单键盘', description: '', sender: idOf('linxm'), reciever: idOf('hejs'), tag: '205' },
    ...{
      demandStartTime: '2025-03-01 09:00:00',
      demandEndTime: '2025-03-03 09:00:00',
      voucher: '',
      document: '',
    },
  }
  const createdAt = new Date('2025-03-01T09:00').getTime()
  new Records(services.db, 'todo').insert(todo, { companyId, ownerId: todo.sender, createdAt })
  migrations['to-dos of approvals as tasks'](services)
  expect(await phone('hejs').task('下单键盘')).toMatchObject({
    ...{ senderName: '林小满', tag: '205', type: 1 },
    agencyJobMergeVos: [{ status: 5 }],
  })
  expect(phone('hejs').hints()).toEqual([])
})
