import { expect, it } from 'vitest'
import type { ProjectListRow, ProjectPlan, WaitForMeRow } from '../../src/api/records/projects'
import { noticesTo, openCompany, textsTo } from '../testing'

async function openOnThursday() {
  let now = new Date('2025-03-06T09:00').getTime()
  const { as, app, services } = await openCompany({ now: () => now })
  const idOf = (userName: string) => services.people.byUserName(userName).userId
  const step = (by: string, more: object = {}) => ({
    assignStaff: idOf(by),
    detailedPlan: `${by} 的部分`,
    startTime: '2025-03-06 00:00:00',
    endTime: '2025-03-15 23:59:59',
    fileUrl: '[]',
    weights: 100,
    frequency: 1,
    unit: '',
    ...more,
  })
  const project = (title: string, { reviewers = ['linxm'], copies = [] as string[], ...more } = {}) => ({
    title,
    targetType: '3',
    detailedPlan: '<p>分两步完成</p>',
    startTime: '2025-03-06 00:00:00',
    endTime: '2025-03-15 23:59:59',
    fileUrl: '[]',
    planUsers: [
      { userType: 1, userId: idOf('chenyn') },
      ...reviewers.map(name => ({ userType: 2, userId: idOf(name) })),
      ...copies.map(name => ({ userType: 3, userId: idOf(name) })),
    ],
    planDetails: [step('zhaozx', { weights: 75 }), step('wujj', { weights: 25 })],
    ...more,
  })

  function user(userName: string) {
    const phone = as(userName)
    const list = async (query: object = {}): Promise<ProjectListRow[]> =>
      (await phone.post('/target-plan/v1/pageList', { pageSize: 99, ...query })).data.list
    const find = async (id: string) => (await list()).find(({ targetPlanId }) => targetPlanId === id)
    const todo = async (query: object = {}): Promise<WaitForMeRow[]> =>
      (await phone.post('/target-plan/v1/processPageList', { pageSize: 99, ...query })).data.list
    return {
      ...phone,
      list,
      find,
      todo,
      add: async (title: string, more: object = {}): Promise<string> =>
        (await phone.post('/target-plan/v1/addTargetPlan', project(title, more))).data,
      edit: (targetPlanId: string, title: string, more: object = {}) =>
        phone.put('/target-plan/v1/updTargetPlan', { targetPlanId, ...project(title, more) }),
      open: async (id: string): Promise<ProjectPlan> =>
        (await phone.get(`/target-plan/v1/getTargetPlanInfo/${id}`)).data,
      decide: async (id: string, status: number, describe = '同意', round?: number) => {
        const change = { targetPlanId: id, status, describe, round: round ?? (await find(id))?.round }
        return (await phone.put('/target-plan/v1/updPlanStatus', change)).code
      },
      report: async (id: string, report: object) => {
        const step = (await todo()).find(({ targetPlanId }) => targetPlanId === id)
        const targetPlanDetailId = step?.targetPlanDetailId ?? 'missing'
        return phone.put('/target-plan/v1/updDetailStatus', { detail: '进展', targetPlanDetailId, ...report })
      },
      notices: () =>
        noticesTo(services, userName)
          .filter(({ description }) => description === 'planTips')
          .map(({ title, type }) => `${title} ${type}`),
    }
  }
  return {
    user,
    idOf,
    step,
    project,
    app,
    services,
    wait: (days: number) => (now += days * 24 * 3600_000),
  }
}

const file = JSON.stringify([{ uid: 1, name: '验收.pdf', url: `/files/${'a'.repeat(32)}.pdf`, type: 'pdf' }])

it('asks the reviewers of a project in turn, then publishes it, and completes it with its last step', async () => {
  const { user, wait } = await openOnThursday()
  const [chen, lin, zhou, zhao, wu, ma] = ['chenyn', 'linxm', 'zhoumy', 'zhaozx', 'wujj', 'mawj'].map(user)
  const id = await chen.add('换新图标', { reviewers: ['linxm', 'zhoumy'], copies: ['mawj'] })
  const states = async () =>
    Promise.all([chen, lin, zhou, zhao].map(async each => (await each.find(id))?.userType))
  expect(await states()).toEqual(['1,4', '2', '', ''])
  expect([lin, zhou, zhao].map(({ notices }) => notices())).toEqual([['换新图标 0'], [], []])
  expect(await zhou.decide(id, 2)).toBe(1001)
  expect((await zhao.todo()).some(({ title }) => title === '换新图标')).toBe(false)

  expect(await lin.decide(id, 2)).toBe(1000)
  expect(await states()).toEqual(['1,4', '', '2', ''])
  expect((await chen.find(id))?.auditorName).toBe('周明远')
  // The response was lost, and the user taps again.
  expect(await lin.decide(id, 2)).toBe(1000)
  expect(await zhou.decide(id, 2)).toBe(1000)
  expect([chen, zhou, zhao, ma].map(({ notices }) => notices())).toEqual([
    ['换新图标 1'],
    ['换新图标 0', '换新图标 2'],
    ['换新图标 2'],
    ['换新图标 2'],
  ])

  const bill = { income: 300, expenditure: '120.5', workingHours: 8, peopleNumber: '' }
  expect((await zhao.report(id, { schedule: 100 })).msg).toBe('请上传附件')
  await zhao.report(id, { schedule: 40, planDetailBill: [bill, { expenditure: 1 }] })
  // Only adds a file, from a phone that hasn't loaded the progress of 40 % yet.
  await zhao.report(id, { fileUrl: file })
  wait(5)
  await zhao.report(id, { schedule: 100, fileUrl: file, planDetailBill: [bill] })
  expect(await chen.open(id)).toMatchObject({ status: 4, schedule: 75, timePercent: 53.75, income: 600 })
  await wu.report(id, { schedule: 100, fileUrl: file })
  wait(20)
  // The elapsed time stops with the project.
  const plan = await ma.open(id)
  expect(plan).toMatchObject({ status: 6, timePercent: 53.75, isOverdue: 1, expenditure: 242, surplus: 358 })
  const [{ targetPlanDetailId }] = plan.targetPlanDetailInfoVos
  const history = await ma.get(`/target-plan/v1/detailHisByDetailId/${targetPlanDetailId}`)
  expect(history.data.map(({ schedule }: { schedule: number }) => schedule)).toEqual([100, 40, 40])
  expect((await wu.report(id, { schedule: 10 })).code).toBe(1001)
})

it('shows a project and the comments on its steps only to the people involved', async () => {
  const { user, services } = await openOnThursday()
  const [chen, zhao, sun] = ['chenyn', 'zhaozx', 'sunrx'].map(user)
  const id = await chen.add('内部试用', { reviewers: [] })
  await zhao.report(id, { schedule: 50, fileUrl: file })
  const [{ targetPlanDetailId: stepId }] = (await chen.open(id)).targetPlanDetailInfoVos
  const reads = (name: string) => services.access.canRead(stepId, services.people.byUserName(name))
  expect(['chenyn', 'zhaozx', 'sunrx', 'hanxue', 'shenyue'].map(reads)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
  for (const path of ['getTargetPlanInfo/' + id, 'detailHisByDetailId/' + stepId])
    expect((await sun.get(`/target-plan/v1/${path}`)).code).toBe(1001)
  expect(await sun.find(id)).toBeUndefined()
  // Only the person responsible for a step can report on it.
  expect(
    (
      await chen.put('/target-plan/v1/updDetailStatus', {
        targetPlanDetailId: stepId,
        schedule: 10,
        detail: '改',
      })
    ).code,
  ).toBe(1001)
})

it('keeps the id that a phone creates for a step, unless another record has it', async () => {
  const { user, idOf, step } = await openOnThursday()
  const [lin, sun] = ['linxm', 'sunrx'].map(user)
  const { data: jobId } = await lin.post('/todos/v1/add', {
    content: '核对报价',
    sender: idOf('linxm'),
    reciever: idOf('chenyn'),
    demandStartTime: '2025-03-06 09:00:00',
    demandEndTime: '2025-03-07 18:00:00',
  })
  const keys = ['5f'.repeat(16), jobId]
  const id = await sun.add('试探', { planDetails: keys.map(key => step('sunrx', { key })) })
  const [kept, other] = (await sun.open(id)).targetPlanDetailInfoVos.map(each => each.targetPlanDetailId)
  expect(kept).toBe(keys[0])
  expect(other).not.toBe(jobId)
  expect((await sun.get(`/comment/v1/getInfoBybusinessId/${jobId}`)).code).toBe(1001)
})

it('restarts the review after each edit, and refuses decisions on former versions', async () => {
  const { user, step } = await openOnThursday()
  const [chen, lin, zhou] = ['chenyn', 'linxm', 'zhoumy'].map(user)
  const id = await chen.add('预算', { reviewers: ['linxm', 'zhoumy'] })
  await lin.decide(id, 2)
  const { round } = (await zhou.find(id))!
  expect((await lin.edit(id, '别人的预算')).code).toBe(1001)
  await chen.edit(id, '新预算', { reviewers: ['zhoumy', 'linxm'], planDetails: [step('sunrx')] })
  expect((await chen.open(id)).targetPlanDetailInfoVos.map(each => each.assignStaffName)).toEqual(['孙若溪'])
  expect(await zhou.decide(id, 2, '同意', round)).toBe(1001)
  expect(await zhou.decide(id, 3, '金额过高')).toBe(1000)
  expect((await chen.open(id)).status).toBe(3)
  expect((await chen.edit(id, '又一份')).code).toBe(1001)
})

it('keeps one project and one report when their edited forms are resubmitted', async () => {
  const { user, project } = await openOnThursday()
  const [chen, lin, zhao] = ['chenyn', 'linxm', 'zhaozx'].map(user)
  const form = chen.lossyForm()
  const post = (title: string, more = {}) => form.post('/target-plan/v1/addTargetPlan', project(title, more))
  const { data: id } = await post('换服务器', { reviewers: [] })
  await post('换两台服务器', { reviewers: [] })
  const editing = chen.lossyForm()
  const submitted = await chen.add('换服务器')
  for (const title of ['换硬盘', '换两块硬盘']) {
    const changed = { ...project(title, { reviewers: [] }), targetPlanId: submitted }
    expect((await editing.put('/target-plan/v1/updTargetPlan', changed)).code).toBe(1000)
  }
  expect((await chen.list({ title: '换' })).map(({ title }) => title)).toEqual(['换两块硬盘', '换两台服务器'])

  const report = zhao.lossyForm()
  const [{ targetPlanDetailId }] = (await chen.open(id)).targetPlanDetailInfoVos
  for (const expenditure of [100, 250]) {
    const progress = { targetPlanDetailId, schedule: 30, detail: '已下单', planDetailBill: [{ expenditure }] }
    await report.put('/target-plan/v1/updDetailStatus', progress)
  }
  expect((await chen.open(id)).expenditure).toBe(250)
  expect(await post('换三台服务器')).toMatchObject({ code: 1001 })
  expect((await lin.list({ title: '服务器' })).length).toBe(0)
})

it('tells the creator why a project was rejected or cancelled', async () => {
  const { user, services } = await openOnThursday()
  const [chen, lin] = ['chenyn', 'linxm'].map(user)
  const rejected = await chen.add('重写登录页')
  await lin.decide(rejected, 3, '下季度再做')
  const cancelled = await chen.add('统计埋点')
  expect(await user('zhoumy').decide(cancelled, 5, '与 BI 重复', 1)).toBe(1000)
  expect(textsTo(services, 'chenyn')).toEqual([
    '您发起的项目“重写登录页”审核未通过（林小满），原因：下季度再做',
    '您发起的项目“统计埋点”已被周明远取消，原因：与 BI 重复',
  ])
  // People responsible for steps only hear of a cancellation if the project was published.
  expect(textsTo(services, 'zhaozx')).toEqual([])
  const published = await chen.add('发布说明', { reviewers: [] })
  await user('zhaozx').report(published, { schedule: 100, fileUrl: '[{"url":"/files/a.png"}]' })
  await chen.decide(published, 5, '已不需要', 1)
  expect([textsTo(services, 'zhaozx'), textsTo(services, 'wujj')]).toEqual([
    [],
    ['项目“发布说明”已取消，原因：已不需要'],
  ])
  expect(await lin.decide(cancelled, 2)).toBe(1001)
  expect((await chen.put(`/target-plan/v1/delPlanById/${rejected}`)).code).toBe(1001)
  expect((await chen.put(`/target-plan/v1/delPlanById/${cancelled}`)).code).toBe(1000)
  expect(await chen.find(cancelled)).toBeUndefined()
  await user('zhoumy').put(`/target-plan/v1/delPlanById/${await chen.add('搬家')}`)
  expect(textsTo(services, 'chenyn').at(-1)).toBe('您发起的项目“搬家”已被周明远删除')
  const party = await chen.add('年会')
  // linxm is still a reviewer and gets no message.
  await chen.edit(party, '年会', { reviewers: ['sunrx', 'linxm'] })
  expect(textsTo(services, 'linxm').slice(-2)).toEqual([
    '项目“统计埋点”已取消，原因：与 BI 重复',
    '项目“搬家”已删除，无需审核',
  ])
  await chen.edit(party, '年会', { reviewers: ['linxm'] })
  expect(textsTo(services, 'sunrx')).toEqual(['项目“年会”已不需要您审核'])
})

it('passes reviews and steps of a leaver on to the superior', async () => {
  const { user, services, idOf } = await openOnThursday()
  const [chen, lin, zhou] = ['chenyn', 'linxm', 'zhoumy'].map(user)
  const published = await chen.add('发布说明', { reviewers: [] })
  const people = { reviewers: ['wujj', 'zhoumy'], copies: ['liusy'] }
  const waiting = await chen.add('灰度测试', people)
  services.people.leave(idOf('liusy'))
  expect((await chen.edit(waiting, '灰度发布', people)).code).toBe(1000)
  services.people.leave(idOf('wujj'))
  await services.jobQueue.settle()
  expect((await lin.todo()).map(({ title }) => title)).toContain('发布说明')
  expect((await lin.find(waiting))?.userType).toBe('2')
  expect(lin.notices().slice(-2)).toEqual(['发布说明 2', '灰度发布 0'])
  // The successor is already a reviewer.
  services.people.leave(idOf('linxm'))
  await services.jobQueue.settle()
  expect((await zhou.find(waiting))?.userType).toBe('2')
  expect(await zhou.decide(waiting, 2)).toBe(1000)
  expect((await chen.open(published)).status).toBe(4)
  // The successor gets the creator's project, with all permissions.
  services.people.leave(idOf('chenyn'))
  await services.jobQueue.settle()
  expect(await zhou.find(published)).toMatchObject({ createName: '周明远', principalName: '周明远' })
})

it.each([
  [{ title: ' ' }, '请填写标题'],
  [{ planUsers: [] }, '请选择总负责人'],
  [{ planUsers: [{ userType: 1, userId: 'missing' }] }, '总负责人中有人已离职，请重新选择'],
  [{ planDetails: [{ detailedPlan: '无负责人' }] }, '请填写开始时间'],
  [{ startTime: '2025-02-30 00:00:00' }, '开始时间填写有误，请修改后重试'],
])('refuses %o', async (wrong, message) => {
  const { user } = await openOnThursday()
  const chen = user('chenyn')
  const id = await chen.add('客户端', { reviewers: ['linxm'] })
  expect((await chen.edit(id, '客户端', wrong)).msg).toBe(message)
})

it('finds projects by person, type, status and tab, and counts them', async () => {
  const { user, services, idOf } = await openOnThursday()
  const [chen, lin] = ['chenyn', 'linxm'].map(user)
  await chen.add('搜索改版')
  const found = async (query: object) =>
    (await lin.list({ title: '搜索', ...query })).map(({ title }) => title).length
  const department = (name: string) => services.people.departments.find({ where: { name } })!.id
  expect(
    await Promise.all(
      [
        {},
        { operation: 4 },
        { operation: 2 },
        { userId: idOf('chenyn') },
        { userId: department('研发中心') },
        { userId: department('市场部') },
        { targetType: '3', status: 1 },
        { targetType: '1' },
        { status: 4 },
      ].map(found),
    ),
  ).toEqual([1, 1, 0, 1, 1, 0, 1, 0, 0])
  // Projects that wait for the user's review come before newer ones.
  await lin.decide(await chen.add('已通过的项目'), 2)
  expect((await lin.list({ operation: 4 }))[0].title).toBe('搜索改版')
  const counts = await lin.post('/target-plan/v1/totalGroupByStatus', { operation: 4, title: '搜索' })
  expect(counts.data).toEqual([{ status: 1, number: 1 }])
})

it('shows a spreadsheet plan on a page that opens only once', async () => {
  const { user, app } = await openOnThursday()
  const lin = user('linxm')
  const [sheet] = await lin.list({ title: '办公室搬迁' })
  const { data: address } = await lin.get(`/target-plan/v1/getSheetPage/${sheet.targetPlanId}`)
  expect(await (await app.request(address)).text()).toContain('周六上午')
  expect(await (await app.request(address)).text()).toContain('页面已失效')
  expect((await user('liusy').get(`/target-plan/v1/getSheetPage/${sheet.targetPlanId}`)).code).toBe(1001)
})
