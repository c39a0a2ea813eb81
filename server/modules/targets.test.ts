import { expect, it } from 'vitest'
import type { TargetExecuteRecord, TargetPlanV2 } from '../../src/api/records/targets'
import { targetsOf } from '../targets/targets'
import { outdatedTargets } from '../targets/tree'
import { noticesTo, openCompany, textsTo } from '../testing'

let clock = new Date('2025-03-05T10:00').getTime()
const { as, services } = await openCompany({ now: () => clock })
const [zhou, lin, chen, zhao, huang, visitor] = [
  'zhoumy',
  'linxm',
  'chenyn',
  'zhaozx',
  'huangyt',
  'lusq',
].map(as)
const idOf = (userName: string) => services.people.byUserName(userName).userId

const [rmb, percent, pieces] = [1, 5, 6]
const future = { startTime: '2025-03-10 00:00:00', endTime: '2025-03-12 23:59:59' }
const form = (title: string, head: string, fields = {}) => ({
  title,
  headUserId: idOf(head),
  targetAmount: '100',
  sprintAmount: '120',
  dareAmount: '150',
  amountUnit: rmb,
  amountProportion: 50,
  startTime: '2025-03-01 00:00:00',
  endTime: '2025-03-31 23:59:59',
  content: '<p>三月</p>',
  createSubtarget: 1,
  isNeedCheck: 2,
  ...fields,
})

type Asker = typeof lin
const open = async (asker: Asker, id: string) =>
  (await asker.get(`/targetplanv2/targetplan/${id}`)).data as TargetPlanV2 & {
    subTargetPlans: TargetPlanV2[]
  }
const list = async (asker: Asker, query = '') =>
  (await asker.get(`/targetplanv2/targetplan/list?pageSize=100&${query}`)).data.list as TargetPlanV2[]
const add = async (asker: Asker, target: object) =>
  (await asker.post('/targetplanv2/targetplan', target)).data as string
/** Saves a target as the form does, together with the version that it has loaded. */
const save = (asker: Asker, loaded: TargetPlanV2, changes: object) =>
  asker.put('/targetplanv2/targetplan', { ...loaded, ...changes, loaded })

async function report(asker: Asker, targetPlanId: string, amount: number, ratio: number | '' = '') {
  const progress = { targetPlanId, doneTargetAmout: String(amount), doneRatioTargetAmount: ratio }
  return asker.post('/targetplanv2/executeRecord', progress)
}
const progressOf = async (asker: Asker, id: string) =>
  (await asker.get(`/targetplanv2/executeRecord/list?targetPlanId=${id}`)).data.list as TargetExecuteRecord[]
const check = (asker: Asker, { targetPlanExecuteRecordId }: TargetExecuteRecord, status: number) =>
  asker.put('/targetplanv2/executeRecord/check', { targetPlanExecuteRecordId, status })
const noticeTypesFor = (userName: string, title: string) =>
  noticesTo(services, userName)
    .filter(notice => notice.description === 'newTargetPlan' && notice.title === title)
    .map(({ type }) => type)

/** Returns the targets of a tree whose stored position, sum or status is wrong. */
const wrongTargets = (rootId: string) =>
  outdatedTargets(targetsOf(services).records.list({ where: { rootId }, isOldestFirst: true }))

it('breaks a target down over several levels and units, and sums up the progress that was checked', async () => {
  const root = await add(zhou, {
    ...form('产品上线', 'linxm', { amountUnit: percent, targetAmount: 90, sprintAmount: 100 }),
    subTargetPlans: [
      form('客户端', 'chenyn', { amountUnit: pieces, amountProportion: 60 }),
      form('文档', 'zhaozx', { amountUnit: percent, amountProportion: 40 }),
    ],
  })
  const [client, docs] = (await open(lin, root)).subTargetPlans
  expect([client.nodeType, client.ratioTargetAmount, docs.nodeType]).toEqual([2, 60, 1])

  // The person responsible for a subtarget breaks it down further, and gets no notice of that.
  await save(chen, await open(chen, client.targetPlanId), {
    subTargetPlans: [form('列表页', 'huangyt', { amountUnit: pieces })],
  })
  const [pages] = (await open(chen, client.targetPlanId)).subTargetPlans
  expect(pages).toMatchObject({
    rootId: root,
    parentIdPath: `${root},${client.targetPlanId}`,
    countPath: client.targetPlanId,
    createBy: '陈一诺',
  })
  expect([noticeTypesFor('huangyt', '列表页'), noticeTypesFor('chenyn', '列表页')]).toEqual([[1], []])

  await report(huang, pages.targetPlanId, 30)
  expect(noticeTypesFor('chenyn', '列表页')).toEqual([2])
  await add(chen, form('更新的目标', 'chenyn'))
  const [waiting] = await list(chen)
  expect(waiting).toMatchObject({ title: '列表页', checkNum: 1, totalFinishAmount: 0 })
  expect((await list(lin)).find(({ title }) => title === '列表页')?.checkNum).toBe(0)

  const [record] = await progressOf(lin, pages.targetPlanId)
  expect(record).toMatchObject({ doneAmountProportion: 30, headUserName: '黄雅婷', checkUserName: '陈一诺' })
  expect((await check(lin, record, 2)).code).toBe(1001)
  expect((await check(chen, record, 2)).code).toBe(1000)
  expect((await check(chen, record, 2)).msg).toBe('该进度已审核')
  await report(huang, pages.targetPlanId, 5)
  await check(chen, (await progressOf(chen, pages.targetPlanId))[0], 3)
  expect(noticeTypesFor('huangyt', '列表页')).toEqual([3, 1])

  expect((await report(chen, client.targetPlanId, 70)).msg).toBe('请输入比例目标')
  await report(chen, client.targetPlanId, 70, 55)
  await check(lin, (await progressOf(lin, client.targetPlanId))[0], 2)
  await report(zhao, docs.targetPlanId, 35)
  await check(lin, (await progressOf(lin, docs.targetPlanId))[0], 2)
  const sums = ({ totalFinishAmount, totalFinishRatioAmount, status }: TargetPlanV2) => [
    totalFinishAmount,
    totalFinishRatioAmount,
    status,
  ]
  const target = await open(zhou, root)
  expect([target, ...target.subTargetPlans].map(sums)).toEqual([
    [35, 55, 3],
    [100, 55, 3],
    [35, 0, 2],
  ])
})

it('keeps the sums right when progress is reduced, subtargets are removed and units change', async () => {
  const root = await add(zhou, {
    ...form('季度', 'linxm', { isNeedCheck: 1 }),
    subTargetPlans: [form('华东', 'chenyn', { isNeedCheck: 1 }), form('华南', 'zhaozx', { isNeedCheck: 1 })],
  })
  const [east, south] = (await open(lin, root)).subTargetPlans
  await save(chen, await open(chen, east.targetPlanId), {
    subTargetPlans: [form('上海', 'huangyt', { isNeedCheck: 1 })],
  })
  const [city] = (await open(chen, east.targetPlanId)).subTargetPlans
  const sums = async () => {
    const { subTargetPlans, ...whole } = await open(lin, root)
    return [whole, ...subTargetPlans].map(each => [each.totalFinishAmount, each.status])
  }
  await report(huang, city.targetPlanId, 100.1)
  await report(chen, east.targetPlanId, 20.2)
  await report(zhao, south.targetPlanId, 4)
  expect(await sums()).toEqual([
    [124.3, 4],
    [120.3, 4],
    [4, 2],
  ])
  await report(huang, city.targetPlanId, -10.1)
  expect((await sums())[0]).toEqual([114.2, 3])
  expect(wrongTargets(root)).toEqual([])

  await save(huang, await open(huang, city.targetPlanId), { targetAmount: 90 })
  expect((await open(huang, city.targetPlanId)).status).toBe(3)
  await save(chen, await open(chen, east.targetPlanId), { subTargetPlans: [] })
  expect((await sums())[0]).toEqual([24.2, 2])
  await save(chen, await open(chen, east.targetPlanId), { amountUnit: pieces })
  expect(await sums()).toEqual([
    [4, 2],
    [20.2, 2],
    [4, 2],
  ])
  expect(wrongTargets(root)).toEqual([])
})

it('lets two people edit a target at the same time', async () => {
  const parts = ['甲', '乙', '丙'].map(title => form(title, 'chenyn', future))
  const root = await add(zhou, { ...form('共同编辑', 'linxm'), subTargetPlans: parts })
  const [first, second] = [await open(zhou, root), await open(lin, root)]
  const [one, two, three] = first.subTargetPlans
  await save(zhou, first, {
    title: '改名',
    subTargetPlans: [{ ...one, title: '甲二' }, three, form('丁', 'zhaozx')],
  })
  const answer = await save(lin, second, {
    content: '<p>新的说明</p>',
    subTargetPlans: [one, two, { ...three, targetAmount: 10 }],
  })
  expect(answer.code).toBe(1000)
  const now = await open(lin, root)
  expect([now.title, now.content]).toEqual(['改名', '<p>新的说明</p>'])
  expect(now.subTargetPlans.map(({ title, targetAmount }) => [title, targetAmount])).toEqual([
    ['甲二', 100],
    ['丙', 10],
    ['丁', 100],
  ])
  const lost = await save(lin, second, { subTargetPlans: [one, { ...two, title: '乙二' }, three] })
  expect(lost.msg).toBe('“乙二”已被删除，请移除后重试')
})

it('saves and cancels hundreds of subtargets, in their order', async () => {
  const titles = Array.from({ length: 120 }, (_, index) => `第${index}家门店`)
  const parts = titles.map(title => form(title, 'mawj', future))
  const root = await add(zhou, { ...form('门店', 'linxm', future), subTargetPlans: parts })
  const loaded = await open(zhou, root)
  expect(loaded.subTargetPlans.map(({ title }) => title)).toEqual(titles)
  const later = loaded.subTargetPlans.map(part => ({ ...part, endTime: '2025-03-20 23:59:59' }))
  await save(zhou, loaded, { subTargetPlans: [...later, form('新店', 'mawj', future)] })
  expect(titles.map(title => noticeTypesFor('mawj', title))).toEqual(titles.map(() => [1]))
  await zhou.put('/targetplanv2/targetplan/cancel', { targetPlanId: root })
  const { subTargetPlans: all } = await open(zhou, root)
  expect(new Set(all.map(({ status, endTime }) => `${status} ${endTime}`))).toEqual(
    new Set(['6 2025-03-20 23:59:59', `6 ${future.endTime}`]),
  )
})

it('ignores changes to locked fields, and removes subtargets that have not begun when subtargets are turned off', async () => {
  const root = await add(zhou, {
    ...form('下周', 'linxm', future),
    subTargetPlans: [form('未开始', 'chenyn', future), form('已开始', 'zhaozx')],
  })
  const loaded = await open(zhou, root)
  const [, begun] = loaded.subTargetPlans
  await save(zhou, loaded, {
    subTargetPlans: [loaded.subTargetPlans[0], { ...begun, targetAmount: 1, title: '早已开始' }],
  })
  expect((await open(zhou, root)).subTargetPlans[1]).toMatchObject({ title: '早已开始', targetAmount: 100 })

  const own = await open(zhao, begun.targetPlanId)
  await save(zhao, own, { title: '别的', targetAmount: 80, subTargetPlans: [] })
  expect(await open(zhao, begun.targetPlanId)).toMatchObject({ title: '早已开始', targetAmount: 80 })

  await save(zhou, await open(zhou, root), { createSubtarget: 0, subTargetPlans: [] })
  expect((await open(zhou, root)).subTargetPlans.map(({ title }) => title)).toEqual(['早已开始'])
})

it('accepts new amounts when the only subtarget that has begun is removed', async () => {
  const root = await add(zhou, { ...form('改版', 'linxm'), subTargetPlans: [form('旧页面', 'chenyn')] })
  await save(zhou, await open(zhou, root), { targetAmount: 80, subTargetPlans: [] })
  expect(await open(zhou, root)).toMatchObject({ targetAmount: 80, subTargetPlans: [] })
})

it('takes the status of a target from its dates, also in filters, and cancels it with all subtargets that have not begun', async () => {
  const root = await add(chen, {
    ...form('到期', 'zhaozx', future),
    subTargetPlans: [form('下级', 'huangyt', future)],
  })
  const found = async (status: number) =>
    (await list(chen, `status=${status}`)).filter(({ rootId }) => rootId === root).length
  const states = () => Promise.all([1, 2, 3, 4, 5, 6].map(found))
  expect(await states()).toEqual([2, 0, 0, 0, 0, 0])
  const before = clock
  clock = new Date('2025-03-10T00:00').getTime()
  expect(await states()).toEqual([0, 2, 0, 0, 0, 0])
  expect((await chen.put('/targetplanv2/targetplan/cancel', { targetPlanId: root })).code).toBe(1001)
  clock = new Date('2025-03-13T00:00').getTime()
  expect(await states()).toEqual([0, 0, 0, 0, 2, 0])
  clock = before
  expect((await huang.put('/targetplanv2/targetplan/cancel', { targetPlanId: root })).code).toBe(1000)
  expect(await states()).toEqual([0, 0, 0, 0, 0, 2])
  expect((await report(zhao, root, 1)).code).toBe(1001)

  const inPeriod = async (query: string) =>
    (await list(chen, query)).filter(({ rootId }) => rootId === root).length
  expect(
    await Promise.all(['endTime=2025-03-10', 'endTime=2025-03-09', 'startTime=2025-03-13'].map(inPeriod)),
  ).toEqual([2, 0, 0])
})

it('sends one message to each person who loses targets', async () => {
  const people = ['zhoumy', 'linxm', 'chenyn', 'zhaozx', 'huangyt']
  const texts = () => people.map(userName => textsTo(services, userName))
  let before = texts()
  const newTexts = () => {
    const now = texts()
    const fresh = now.map((all, index) => all.slice(before[index].length))
    before = now
    return fresh
  }

  const parts = [
    form('节目', 'chenyn', future),
    form('场地', 'chenyn', future),
    form('抽奖', 'huangyt', future),
    form('报名', 'huangyt'),
  ]
  const root = await add(zhou, { ...form('年会', 'linxm', future), subTargetPlans: parts })
  const loaded = await open(zhou, root)
  const [show, place, , begun] = loaded.subTargetPlans
  await save(chen, await open(chen, show.targetPlanId), { subTargetPlans: [form('合唱', 'zhaozx', future)] })
  await save(zhou, loaded, { subTargetPlans: [show, { ...place, headUserId: idOf('zhaozx') }, begun] })
  expect(newTexts()).toEqual([[], [], ['周明远已将目标“场地”转给他人负责'], [], ['周明远删除了目标“抽奖”']])

  const cancel = () => zhao.put('/targetplanv2/targetplan/cancel', { targetPlanId: root })
  expect([(await cancel()).code, (await cancel()).code]).toEqual([1000, 1001])
  expect(newTexts()).toEqual([
    ['赵子轩取消了目标“年会”、“节目”、“场地”'],
    ['赵子轩取消了目标“年会”'],
    ['赵子轩取消了目标“节目”、“合唱”'],
    [],
    [],
  ])
})

it('shows a target tree only to its people and to administrators', async () => {
  const root = await add(zhou, { ...form('保密', 'zhoumy'), subTargetPlans: [form('一部分', 'chenyn')] })
  expect(await open(chen, root)).toMatchObject({ title: '保密' })
  for (const other of [zhao, visitor, as('songjn')]) {
    expect((await other.get(`/targetplanv2/targetplan/detail/${root}`)).code).toBe(1001)
    expect((await other.get(`/targetplanv2/executeRecord/list?targetPlanId=${root}`)).code).toBe(1001)
    expect((await list(other)).some(({ rootId }) => rootId === root)).toBe(false)
  }
  services.people.accounts.change(idOf('hejs'), { isAdmin: true })
  expect((await list(as('hejs'))).filter(({ rootId }) => rootId === root)).toHaveLength(2)
  expect((await visitor.post('/targetplanv2/targetplan', form('访客', 'chenyn'))).code).toBe(1001)
  expect((await zhou.post('/targetplanv2/targetplan', form('外人', 'songjn'))).code).toBe(1001)
})

it('sends no notices of subtargets that belong to another target', async () => {
  const other = await open(lin, await add(lin, form('预算', 'zhaozx')))
  const own = await open(chen, await add(chen, form('招聘', 'chenyn')))
  const before = noticeTypesFor('zhaozx', '预算')
  const withOther = { ...own, subTargetPlans: [other] }
  expect((await save(chen, withOther, {})).code).toBe(1000)
  expect(noticeTypesFor('zhaozx', '预算')).toEqual(before)
})

it('lets the superior of a leaver check progress', async () => {
  const root = await add(chen, { ...form('交接', 'wujj'), subTargetPlans: [form('子项', 'liusy')] })
  const [part] = (await open(chen, root)).subTargetPlans
  await report(as('liusy'), part.targetPlanId, 20)
  services.people.leave(idOf('wujj'))
  await services.jobQueue.settle()
  expect(noticeTypesFor('linxm', '子项')).toEqual([2])
  const [record] = await progressOf(lin, part.targetPlanId)
  expect(record.checkUserName).toBe('林小满')
  expect((await check(lin, record, 2)).code).toBe(1000)

  // Nobody has to check their own progress. If progress is rejected, the person now responsible is notified.
  await report(as('liusy'), part.targetPlanId, 5)
  await save(chen, await open(chen, root), { headUserId: idOf('liusy') })
  expect(await open(chen, part.targetPlanId)).toMatchObject({ totalFinishAmount: 25 })
  await save(chen, await open(chen, root), { headUserId: idOf('linxm') })
  await report(as('liusy'), part.targetPlanId, 7)
  const whole = await open(chen, root)
  await save(chen, whole, { subTargetPlans: [{ ...whole.subTargetPlans[0], headUserId: idOf('mawj') }] })
  await check(lin, (await progressOf(lin, part.targetPlanId))[0], 3)
  expect([noticeTypesFor('liusy', '子项'), noticeTypesFor('mawj', '子项')]).toEqual([
    [1, 1],
    [3, 1],
  ])
  expect(wrongTargets(root)).toEqual([])
})

it('keeps one target, one subtarget and one report when their edited forms are resubmitted', async () => {
  const adding = chen.lossyForm()
  const addRoot = (title: string) =>
    adding.post('/targetplanv2/targetplan', form(title, 'chenyn', { isNeedCheck: 1 }))
  await addRoot('续约')
  const { data: root } = await addRoot('全年续约')
  expect((await list(chen)).flatMap(({ title }) => (title.includes('续约') ? title : []))).toEqual([
    '全年续约',
  ])

  const loaded = await open(chen, root)
  const changing = chen.lossyForm()
  const ids = []
  for (const title of ['华东', '华南']) {
    const changed = { ...loaded, subTargetPlans: [form(title, 'zhaozx')], loaded }
    ids.push((await changing.put('/targetplanv2/targetplan', changed)).data[0])
  }
  const [part, ...others] = (await open(chen, root)).subTargetPlans
  expect([part.title, others]).toEqual(['华南', []])
  // The person responsible was already notified of the subtarget, so retries keep its id.
  expect(ids).toEqual([part.targetPlanId, part.targetPlanId])

  const reporter = (asker: Asker, targetPlanId: string) => {
    const reporting = asker.lossyForm()
    return (doneTargetAmout: number) =>
      reporting.post('/targetplanv2/executeRecord', { targetPlanId, doneTargetAmout })
  }
  const [own, checked] = [reporter(chen, root), reporter(zhao, part.targetPlanId)]
  for (const amount of [30, 40]) await own(amount)
  for (const amount of [5, 6]) await checked(amount)
  const [record] = await progressOf(chen, part.targetPlanId)
  await check(chen, record, 2)
  expect((await checked(7)).code).toBe(1001)
  expect(await open(chen, root)).toMatchObject({ totalFinishAmount: 46 })
  expect((await addRoot('续约')).code).toBe(1001)
  expect(wrongTargets(root)).toEqual([])
})
