import { expect, it } from 'vitest'
import type { WorkOrderDetail, WorkOrderPrincipal } from '../../src/api/records/workOrders'
import {
  blankWorkOrder,
  formToWorkOrder,
  type WorkOrderForm,
} from '../../src/features/work-orders/workOrderForm'
import { noticesTo, openCompany, textsTo } from '../testing'
import { workOrdersOf } from '../work-orders/workOrders'

const day = 24 * 3600_000

/** Opens a company at nine on a day, by default a Monday. `wait` moves its clock. */
async function openAtNine(date = '2025-03-03') {
  let now = new Date(`${date}T09:00`).getTime()
  const { as, services } = await openCompany({ now: () => now })
  const idOf = (userName: string) => services.people.byUserName(userName).userId
  const wait = (duration: number) => (now += duration)

  function user(userName: string) {
    const phone = as(userName)
    const list = async (query = ''): Promise<WorkOrderDetail[]> =>
      (await phone.get(`/workOrder/queryWorkOrderDetailList?title=巡检&pageSize=100&${query}`)).data.list
    return {
      ...phone,
      list,
      add: (form: Partial<WorkOrderForm>) =>
        phone.post(
          '/workOrder/insertByAddBo',
          formToWorkOrder({ ...blankWorkOrder(), title: '机房巡检', ...form }),
        ),
      /** Returns the user's own entry among the people responsible for the newest work order. */
      part: async () => {
        const [{ workOrderDetailId }] = await list('showType=2')
        const { data } = await phone.get(`/workOrder/queryByWorkOrderDetailId/${workOrderDetailId}`)
        const parts: WorkOrderPrincipal[] = data.workOrderDetailPrincipalVos
        return parts.find(({ principal }) => principal === idOf(userName))!
      },
      /** Returns the `reminderType` of the user's notices about “机房巡检”, latest first. */
      reasons: () =>
        noticesTo(services, userName)
          .filter(({ description }) => description === 'workOrder_remind')
          .filter(({ detailVo }) => detailVo.title === '机房巡检')
          .map(({ reminderType }) => reminderType)
          .reverse(),
    }
  }
  return { user, idOf, wait, services }
}

const period = { startTime: '2025-03-03 09:00:00', endTime: '2025-04-03 18:00:00' }

it('creates the work orders of a series, even if nobody opens the app for a month', async () => {
  const { user, idOf, wait } = await openAtNine()
  const [lin, chen] = [user('linxm'), user('chenyn')]
  await lin.add({ principal: [idOf('chenyn')], isRepetition: 2, ...period })
  expect((await chen.list()).map(({ startTime }) => startTime)).toEqual(['2025-03-03 08:00:00'])

  wait(31 * day)
  // The user signs in again, since the session has expired.
  const month = await user('chenyn').list()
  // Weekdays from the 3rd of March to the 3rd of April.
  expect(month).toHaveLength(24)
  expect(month[0]).toMatchObject({ endTime: '2025-04-03 18:00:00', status: 1 })
  expect(month[1]).toMatchObject({ endTime: '2025-04-02 18:00:00', status: 6 })
  wait(31 * day)
  expect(await user('chenyn').list()).toHaveLength(24)
})

const nightly = { repetitionStartTime: '22:00', repetitionEndTime: '06:00', skipDayOfWeek: [] }
const weekly = { timeType: 2, repetitionStartWeekday: 5, repetitionEndWeekday: 7 } as const
const monthly = (start: number, end: number) =>
  ({ timeType: 3, repetitionStartDate: start, repetitionEndDate: end }) as const

it.each<[what: string, rule: Partial<WorkOrderForm>, from: string, to: string, days: string]>([
  ['weekdays', {}, '2025-12-30', '2026-01-06', '12-30, 12-31, 01-01, 01-02, 01-05, 01-06'],
  ['nights', nightly, '2025-02-27', '2025-03-01', '02-27 to 02-28, 02-28 to 03-01, 03-01 to 03-02'],
  ['Friday to Sunday', weekly, '2025-01-27', '2025-02-10', '01-31 to 02-02, 02-07 to 02-09'],
  ['the 31st', monthly(31, 31), '2025-12-30', '2026-04-30', '12-31, 01-31, 02-28, 03-31, 04-30'],
  ['from the 30th on', monthly(30, 32), '2025-01-01', '2025-04-01', '01-30 to 01-31, 02-28, 03-30 to 03-31'],
])(
  'creates the first work order of a series at once, and each further one on its first day: %s',
  async (_, rule, from, to, days) => {
    const { user, idOf, wait } = await openAtNine(from)
    const period = { startTime: `${from} 09:00:00`, endTime: `${to} 23:00:00` }
    await user('linxm').add({ principal: [idOf('chenyn')], isRepetition: 2, ...period, ...rule })

    const seen: string[] = []
    for (let today = Date.parse(from); today < Date.parse(to) + 31 * day; today += day, wait(day)) {
      const list = await user('chenyn').list()
      if (list.length === seen.length) continue
      const [first, last] = [list[0].startTime, list[0].endTime].map(time => time.slice(5, 10))
      if (seen.length) expect(first).toBe(new Date(today).toISOString().slice(5, 10))
      seen.push(first === last ? first : `${first} to ${last}`)
    }
    expect(seen.join(', ')).toBe(days)
  },
)

it('notifies others at once of work that begins later, and moves it with its repetition rule until somebody has begun', async () => {
  // A Friday.
  const { user, idOf, wait } = await openAtNine('2025-03-07')
  const [lin, chen] = [user('linxm'), user('chenyn')]
  const principal = ['linxm', 'chenyn'].map(idOf)
  const order = { principal, isRepetition: 2, ...period, startTime: '2025-03-08 09:00:00' }
  await lin.add(order)
  expect([chen.reasons(), lin.reasons()]).toEqual([[1], []])
  const days = async () => (await chen.list()).map(({ startTime }) => startTime.slice(5, 10)).join()
  expect(await days()).toBe('03-10')

  const [{ workOrderId }] = await lin.list('status=1')
  const stored = (await lin.get(`/workOrder/getWorkOrderById/${workOrderId}`)).data
  const change = (rule: object) => lin.put('/workOrder/updateByWorkOrder', { ...stored, ...rule })
  expect(await change({ endTime: '2025-03-09 18:00:00' })).toMatchObject({
    msg: '所选周期内没有派发日，请修改周期或重复规律',
  })
  await change({ timeType: 2, repetitionStartWeekday: 3, repetitionEndWeekday: 3 })
  expect(await days()).toBe('03-12')
  await change({ skipDayOfWeek: '7' })
  expect(await days()).toBe('03-08')
  await change({})
  wait(3 * day)
  expect(await days()).toBe('03-10')
  wait(day)
  expect(await days()).toBe('03-11,03-10')

  await lin.add({ ...order, title: '周末巡检', startTime: '2025-03-15 09:00:00' })
  const { workOrderDetailPrincipalId } = await chen.part()
  await chen.put('/workOrder/addPrincipalSchedule', { schedule: 10, workOrderDetailPrincipalId })
  const [begun] = await lin.list()
  const { data } = await lin.get(`/workOrder/getWorkOrderById/${begun.workOrderId}`)
  await lin.put('/workOrder/updateByWorkOrder', { ...data, startTime: '2025-03-19 09:00:00' })
  expect(await days()).toBe('03-17,03-11,03-10')
})

it('repeats by a new rule at once, even if somebody has begun the first occurrence early', async () => {
  const { user, idOf, wait } = await openAtNine()
  const [lin, chen] = [user('linxm'), user('chenyn')]
  await lin.add({ principal: [idOf('chenyn')], isRepetition: 2, ...period, ...monthly(6, 6) })
  const { workOrderDetailPrincipalId } = await chen.part()
  await chen.put('/workOrder/addPrincipalSchedule', { schedule: 10, workOrderDetailPrincipalId })
  const [{ workOrderId }] = await lin.list()
  const { data } = await lin.get(`/workOrder/getWorkOrderById/${workOrderId}`)
  await lin.put('/workOrder/updateByWorkOrder', { ...data, timeType: 1, skipDayOfWeek: '' })
  wait(4 * day)
  const days = (await chen.list()).map(({ startTime }) => startTime.slice(8, 10))
  expect(days.sort()).toEqual(['03', '04', '05', '06', '07'])
})

it('keeps one work order and one report when their edited forms are resubmitted', async () => {
  const { user, idOf } = await openAtNine()
  const [lin, chen, zhao] = ['linxm', 'chenyn', 'zhaozx'].map(user)
  const saving = lin.lossyForm()
  const save = (form: Partial<WorkOrderForm>) =>
    saving.post(
      '/workOrder/insertByAddBo',
      formToWorkOrder({ ...blankWorkOrder(), title: '机房巡检', ...period, ...form }),
    )
  const { data: id } = await save({ principal: [idOf('chenyn')] })
  expect((await save({ principal: [idOf('zhaozx')], isRepetition: 2 })).data).toBe(id)
  expect(await chen.list('showType=2')).toEqual([])
  expect(await zhao.list()).toMatchObject([{ isRepetition: 2, startTime: '2025-03-03 08:00:00' }])
  await save({ principal: [idOf('chenyn')], carbon: [idOf('zhaozx')], title: '巡检机房' })
  expect(await lin.list()).toMatchObject([{ workOrderId: id, title: '巡检机房', ...period }])
  expect([chen.reasons(), zhao.reasons()]).toEqual([[1], [2]])

  const [{ workOrderId, workOrderDetailId }] = await lin.list()
  const adding = lin.lossyForm()
  for (const people of [['zhaozx'], ['sunrx', 'wujj'], ['sunrx']]) {
    const addition = { workOrderId, workOrderDetailId, type: 1, principalIds: people.map(idOf) }
    await adding.post('/workOrder/addOrDeleteWorkOrderDetailPrincipal', addition)
  }
  const [{ workOrderDetailPrincipalVos: parts }] = await lin.list()
  expect(parts.map(({ principalNickName }) => principalNickName)).toEqual(['陈一诺', '孙若溪'])
  const moving = lin.lossyForm()
  for (const endTime of ['2025-04-04 18:00:00', '2025-04-05 18:00:00', '2025-04-06 18:00:00'])
    await moving.post('/workOrder/modifyWorkOrderCycle', { ...period, endTime, workOrderDetailId })
  expect(await lin.list()).toMatchObject([{ endTime: '2025-04-06 18:00:00', cycleUpdateNum: 1 }])

  const { workOrderDetailPrincipalId } = await chen.part()
  const reporting = chen.lossyForm()
  const report = (schedule: number, remark: string) =>
    reporting.put('/workOrder/addPrincipalSchedule', { schedule, remark, workOrderDetailPrincipalId })
  await report(50, '一半')
  await report(100, '全部完成')
  await report(100, '全部完成，无异常')
  const { data: reports } = await chen.get(
    `/workOrder/queryByWorkOrderDetailPrincipalId/${workOrderDetailPrincipalId}`,
  )
  expect(reports).toMatchObject([{ schedule: 100, remark: '全部完成，无异常' }])
  const scoring = lin.lossyForm()
  for (const qualityScore of [3, 5]) {
    const scores = { workOrderDetailPrincipalId, qualityScore, responseSpeed: 4, resourceful: 4 }
    await scoring.put('/workOrder/workOrderDetailPrincipalScore', scores)
  }
  expect(await chen.part()).toMatchObject({ status: 4, qualityScore: 5 })
  expect(await save({ principal: [idOf('zhaozx')] })).toMatchObject({
    msg: '刚才已提交成功，请返回列表查看',
  })
})

it('refuses other people’s work orders in a form that is submitted again', async () => {
  const { user, idOf } = await openAtNine()
  const [lin, zhao] = [user('linxm'), user('zhaozx')]
  const form = zhao.lossyForm()
  const changed: number[] = []
  for (const initiator of [zhao, lin]) {
    await initiator.add({ principal: [idOf('zhaozx')], ...period })
    const [{ workOrderDetailId }] = await initiator.list('showType=1')
    const endTime = '2025-04-07 18:00:00'
    const { code } = await form.post('/workOrder/modifyWorkOrderCycle', {
      ...period,
      endTime,
      workOrderDetailId,
    })
    changed.push(code)
  }
  expect(changed).toEqual([1000, 1001])
})

it.each<[what: string, rule: Partial<WorkOrderForm>]>([
  ['every weekday skipped', { skipDayOfWeek: [1, 2, 3, 4, 5, 6, 7] }],
  ['a weekend', { startTime: '2025-03-08 00:00:00', endTime: '2025-03-09 20:00:00' }],
  ['a period that has passed', { startTime: '2025-02-03 09:00:00', endTime: '2025-02-28 18:00:00' }],
])('refuses a series without any occurrence: %s', async (_, rule) => {
  const { user, idOf } = await openAtNine()
  const form = { principal: [idOf('chenyn')], isRepetition: 2, ...period, ...rule }
  expect(await user('linxm').add(form)).toMatchObject({ code: 1001 })
})

it('shows the progress of work to everybody involved', async () => {
  const { user, idOf, wait } = await openAtNine()
  const [lin, chen, zhao, sun] = ['linxm', 'chenyn', 'zhaozx', 'sunrx'].map(user)
  const counts = async (who: typeof lin, showType: number) =>
    (await who.get(`/workOrder/getWorkOrderStatisticsForStatus?title=巡检&showType=${showType}&status=3`))
      .data
  await lin.add({
    principal: ['chenyn', 'zhaozx'].map(idOf),
    startTime: '2025-03-03 09:00:00',
    endTime: '2025-03-04 18:00:00',
  })
  expect(chen.reasons()).toEqual([1])
  expect(lin.reasons()).toEqual([])

  const report = async (who: typeof lin, schedule: number) =>
    who.put('/workOrder/addPrincipalSchedule', {
      schedule,
      remark: '',
      voucher: '[]',
      status: 3,
      workOrderDetailPrincipalId: (await chen.part()).workOrderDetailPrincipalId,
    })
  expect(await report(zhao, 50)).toMatchObject({ code: 1001 })
  await report(chen, 50)
  expect(await counts(chen, 2)).toMatchObject({ underway: 1, total: 1 })
  expect(await counts(zhao, 2)).toMatchObject({ notStart: 1, total: 1 })
  expect(await counts(lin, 1)).toMatchObject({ underway: 1, total: 1 })

  const { workOrderDetailPrincipalId } = await zhao.part()
  const transfer = { workOrderDetailPrincipalId, newPrincipal: idOf('sunrx'), isPerpetual: 2 }
  expect(await sun.put('/workOrder/workOrderDetailPrincipalTransfer', transfer)).toMatchObject({ code: 1001 })
  await zhao.put('/workOrder/workOrderDetailPrincipalTransfer', transfer)
  expect(await counts(zhao, 2)).toMatchObject({ total: 0 })
  expect((await sun.part()).workOrderDetailPrincipalId).toBe(workOrderDetailPrincipalId)

  wait(2 * day)
  expect(await counts(lin, 5)).toMatchObject({ overdue: 1 })
  expect([chen.reasons(), lin.reasons()]).toEqual([[4, 3, 1], [4]])
  await report(chen, 100)
  expect((await chen.part()).status).toBe(3)
  const scores = { qualityScore: 5, responseSpeed: 4, resourceful: 3 }
  const score = { ...scores, workOrderDetailPrincipalId: (await chen.part()).workOrderDetailPrincipalId }
  expect(await chen.put('/workOrder/workOrderDetailPrincipalScore', score)).toMatchObject({ code: 1001 })
  await lin.put('/workOrder/workOrderDetailPrincipalScore', score)
  expect(await chen.part()).toMatchObject({ status: 4, ...scores })

  const [{ workOrderDetailId }] = await lin.list()
  await lin.post('/workOrder/modifyWorkOrderCycle', { ...period, workOrderDetailId })
  expect((await sun.part()).status).toBe(1)
  expect((await lin.list())[0].status).toBe(2)
})

it('changes the current and future occurrences of a series', async () => {
  const { user, idOf, wait, services } = await openAtNine()
  const [lin, chen] = [user('linxm'), user('chenyn')]
  await lin.add({ principal: [idOf('chenyn')], isRepetition: 2, ...period })
  wait(day)
  const { workOrderDetailPrincipalId } = await chen.part()
  await chen.put('/workOrder/addPrincipalSchedule', { schedule: 10, workOrderDetailPrincipalId })
  wait(day)
  const [{ workOrderId, workOrderDetailId }] = await chen.list()
  const stored = (await lin.get(`/workOrder/getWorkOrderById/${workOrderId}`)).data
  expect(stored).toMatchObject({ skipDayOfWeek: '6,7', principal: idOf('chenyn') })
  expect(stored.workOrderStatisticsVos).toHaveLength(3)

  const change = { ...stored, principal: idOf('zhaozx'), repetitionEndTime: '20:00' }
  expect(await chen.put('/workOrder/updateByWorkOrder', change)).toMatchObject({ code: 1001 })
  await lin.put('/workOrder/updateByWorkOrder', change)
  wait(day)
  const seen = (await lin.list()).map(order => [
    order.endTime.slice(8, 13),
    order.workOrderDetailPrincipalVos[0].principalNickName,
  ])
  expect(seen).toEqual([
    ['06 20', '赵子轩'],
    ['05 20', '赵子轩'],
    ['04 18', '陈一诺'],
    ['03 18', '陈一诺'],
  ])

  const text = { title: '巡检和记录', description: '', workOrderDetailId }
  await lin.put('/workOrder/modifyToWorkOrder', text)
  expect((await lin.list()).map(({ title }) => title)).toEqual([
    '机房巡检',
    '巡检和记录',
    '机房巡检',
    '机房巡检',
  ])
  await lin.del(`/workOrder/delTWorkOrder/${workOrderDetailId}`)
  expect(textsTo(services, 'zhaozx')).toEqual(['工单“巡检和记录”已删除，无需继续处理'])
  wait(day)
  expect(await lin.list()).toEqual([])
})

const week = { timeType: 2, repetitionStartWeekday: 1, repetitionEndWeekday: 5 } as const
const mondayNight = { ...week, ...nightly, repetitionEndWeekday: 1 } as const
const tuesday = { repetitionStartWeekday: 2, repetitionEndWeekday: 2 }
const lateNight = { ...nightly, skipDayOfWeek: '' }

const toDay = { timeType: 1, repetitionStartTime: '08:00', repetitionEndTime: '18:00' }

it.each<
  [what: string, before: Partial<WorkOrderForm>, hours: number, rule: object, now: string[], next: string]
>([
  ['a week to days', week, 48, toDay, ['03 08:00 to 07 18:00', '05 08:00 to 05 18:00'], '06'],
  ['a week to days on its first', week, 0, toDay, ['03 08:00 to 03 18:00'], '04'],
  ['a week to a shorter one', week, 48, { repetitionEndWeekday: 2 }, ['03 08:00 to 07 18:00'], '10'],
  ['a week to its second half', week, 24, { repetitionStartWeekday: 3 }, ['05 08:00 to 07 18:00'], '12'],
  ['a week to a longer one', week, 48, { repetitionEndWeekday: 7 }, ['03 08:00 to 09 18:00'], '10'],
  ['a month to days', monthly(3, 32), 48, toDay, ['03 08:00 to 31 18:00', '05 08:00 to 05 18:00'], '06'],
  ['a day to a shorter one', {}, 0, { repetitionEndTime: '08:30' }, ['03 08:00 to 03 18:00'], '04'],
  ['a day to a night', {}, 0, lateNight, ['03 22:00 to 04 06:00'], '04'],
  ['a night to the next', mondayNight, 17, tuesday, ['03 22:00 to 04 06:00', '04 22:00 to 05 06:00'], '11'],
  ['a night to a day', nightly, 16, toDay, ['03 22:00 to 04 06:00', '04 08:00 to 04 18:00'], '05'],
  ['a week to no limit', week, 48, { hasLimit: 2 }, [''], ''],
])('repeats by a new rule without making anybody late: %s', async (_, before, hours, rule, now, next) => {
  const { user, idOf, wait } = await openAtNine()
  await user('linxm').add({ principal: [idOf('chenyn')], isRepetition: 2, ...period, ...before })
  wait((hours / 24) * day)
  const lin = user('linxm')
  const [{ workOrderId }] = await lin.list()
  const { data } = await lin.get(`/workOrder/getWorkOrderById/${workOrderId}`)
  const save = () => lin.put('/workOrder/updateByWorkOrder', { ...data, ...rule })
  await save()
  // Saving the series again changes nothing more.
  await save()
  const orders = async () => (await user('linxm').list()).reverse()
  const present = await orders()
  const periodOf = ({ startTime, endTime }: WorkOrderDetail) =>
    startTime && `${startTime.slice(8, 16)} to ${endTime.slice(8, 16)}`
  expect(present.map(periodOf)).toEqual(now)
  expect(present.every(({ status }) => status === 1)).toBe(true)
  wait(8 * day)
  expect((await orders())[now.length]?.startTime.slice(8, 10)).toBe(next)
})

it.each([
  ['begun', 'later', '2025-03-03', 1, 10, [3, 4], ['13', '03']],
  ['done', 'later', '2025-03-03', 1, 100, [3, 4], ['13', '03']],
  ['begun', 'earlier', '2025-02-28', 3, 10, [2, 1], ['10', '05']],
])(
  'creates no second occurrence for a week that somebody has %s when its series begins %s',
  async (...row) => {
    const [, , today, weekday, schedule, changes, days] = row
    const { user, idOf, wait } = await openAtNine(today)
    const rule = { ...week, repetitionStartWeekday: weekday }
    await user('linxm').add({ principal: [idOf('chenyn')], isRepetition: 2, ...period, ...rule })
    const { workOrderDetailPrincipalId } = await user('chenyn').part()
    await user('chenyn').put('/workOrder/addPrincipalSchedule', { schedule, workOrderDetailPrincipalId })
    const lin = user('linxm')
    const [{ workOrderId }] = await lin.list()
    const { data } = await lin.get(`/workOrder/getWorkOrderById/${workOrderId}`)
    for (const repetitionStartWeekday of changes)
      await lin.put('/workOrder/updateByWorkOrder', { ...data, repetitionStartWeekday })
    for (let passed = 0; passed < 10; passed++, wait(day)) await user('linxm').list()
    const starts = (await user('linxm').list()).map(({ startTime }) => startTime.slice(8, 10))
    expect(starts).toEqual(days)
  },
)

it.each([
  [
    'the next one on its new day, also when the form is saved again',
    5,
    '12',
    4,
    2,
    ['日期', '说明'],
    ['11', '03'],
  ],
  ['no second one in the same week', 1, '07', 1, 3, ['日期'], ['12', '03']],
])('continues a weekly series after an extended week with %s', async (...row) => {
  const [, lastWeekday, until, days, weekday, descriptions, starts] = row
  const { user, idOf, wait } = await openAtNine()
  const lin = user('linxm')
  const rule = { ...week, repetitionEndWeekday: lastWeekday }
  await lin.add({ principal: [idOf('chenyn')], isRepetition: 2, ...period, ...rule })
  const [{ workOrderId, workOrderDetailId }] = await lin.list()
  const longer = { startTime: '2025-03-03 08:00:00', endTime: `2025-03-${until} 18:00:00` }
  await lin.post('/workOrder/modifyWorkOrderCycle', { ...longer, workOrderDetailId })
  const { workOrderDetailPrincipalId } = await user('chenyn').part()
  await user('chenyn').put('/workOrder/addPrincipalSchedule', { schedule: 100, workOrderDetailPrincipalId })
  const { data } = await lin.get(`/workOrder/getWorkOrderById/${workOrderId}`)
  wait(days * day)
  const rules = { repetitionStartWeekday: weekday, repetitionEndWeekday: Math.max(weekday, lastWeekday) }
  for (const description of descriptions)
    await user('linxm').put('/workOrder/updateByWorkOrder', { ...data, ...rules, description })
  wait((9 - days) * day)
  expect((await user('linxm').list()).map(({ startTime }) => startTime.slice(8, 10))).toEqual(starts)
})

it('creates a cancelled week again on the new day of its series', async () => {
  const { user, idOf, wait } = await openAtNine()
  const lin = user('linxm')
  await lin.add({ principal: [idOf('chenyn')], isRepetition: 2, ...period, ...week })
  const { workOrderDetailPrincipalId } = await user('chenyn').part()
  await lin.put(`/workOrder/workOrderDetailPrincipalCancel/${workOrderDetailPrincipalId}`)
  const [{ workOrderId }] = await lin.list()
  const { data } = await lin.get(`/workOrder/getWorkOrderById/${workOrderId}`)
  await lin.put('/workOrder/updateByWorkOrder', { ...data, repetitionStartWeekday: 3 })
  wait(2 * day)
  expect(await user('linxm').list()).toMatchObject([{ startTime: '2025-03-05 08:00:00' }, { status: 5 }])
})

it('keeps the period of a month that has begun when only the text changes', async () => {
  const { user, idOf, wait } = await openAtNine('2025-01-31')
  const year = { startTime: '2025-01-31 08:00:00', endTime: '2025-12-31 18:00:00' }
  await user('linxm').add({ principal: [idOf('chenyn')], isRepetition: 2, ...year, ...monthly(31, 30) })
  wait(10 * day)
  const lin = user('linxm')
  const [before] = await lin.list()
  const { data } = await lin.get(`/workOrder/getWorkOrderById/${before.workOrderId}`)
  await lin.put('/workOrder/updateByWorkOrder', { ...data, title: '机房月度巡检' })
  expect(await lin.list()).toEqual([{ ...before, title: '机房月度巡检' }])
})

it('keeps people who took over a day or were added to it when the series changes', async () => {
  const { user, idOf, wait } = await openAtNine()
  const principal = ['chenyn', 'zhaozx'].map(idOf)
  await user('linxm').add({ principal, isRepetition: 2, ...period })
  wait(28 * day)
  const [lin, chen, sun, wu, gao] = ['linxm', 'chenyn', 'sunrx', 'wujj', 'gaoyh'].map(user)
  const [{ workOrderId, workOrderDetailId }] = await lin.list()
  const { workOrderDetailPrincipalId } = await chen.part()
  const transfer = { workOrderDetailPrincipalId, newPrincipal: idOf('sunrx'), isPerpetual: 1 }
  await chen.put('/workOrder/workOrderDetailPrincipalTransfer', transfer)
  const addition = { workOrderId, workOrderDetailId, principalIds: [idOf('wujj')], type: 1 }
  await lin.post('/workOrder/addOrDeleteWorkOrderDetailPrincipal', addition)

  const stored = (await lin.get(`/workOrder/getWorkOrderById/${workOrderId}`)).data
  const next = ['chenyn', 'gaoyh'].map(idOf).join()
  await lin.put('/workOrder/updateByWorkOrder', { ...stored, principal: next })

  const namesOf = (order: WorkOrderDetail) =>
    order.workOrderDetailPrincipalVos.map(({ principalNickName }) => principalNickName)
  const [today, friday] = await lin.list()
  expect(namesOf(today)).toEqual(['孙若溪', '吴俊杰', '高远航'])
  expect(namesOf(friday)).toEqual(['陈一诺', '赵子轩'])
  expect((await sun.part()).workOrderDetailPrincipalId).toBe(workOrderDetailPrincipalId)
  expect(await gao.list('showType=2')).toHaveLength(1)
  expect(gao.reasons()).toEqual([2])
  expect(wu.reasons()).toEqual([2])
  wait(day)
  expect(namesOf((await lin.list())[0])).toEqual(['陈一诺', '高远航'])
})

const noLongerTheirs = '工单“机房巡检”已不由您负责，无需继续处理'

it('notifies people who have not finished, once, of a new end or that a work order is no longer theirs', async () => {
  const { user, idOf, services } = await openAtNine()
  const [lin, chen, zhao] = ['linxm', 'chenyn', 'zhaozx'].map(user)
  const names = ['chenyn', 'zhaozx', 'sunrx', 'wujj']
  const textsFor = (...people: string[]) => people.map(name => textsTo(services, name))
  await lin.add({ principal: ['linxm', ...names].map(idOf), ...period })
  const partOf = async (who: typeof lin) => (await who.part()).workOrderDetailPrincipalId
  await chen.put('/workOrder/addPrincipalSchedule', {
    schedule: 100,
    workOrderDetailPrincipalId: await partOf(chen),
  })

  const [{ workOrderId, workOrderDetailId }] = await lin.list()
  const { post } = lin.lossyForm()
  const move = () =>
    post('/workOrder/modifyWorkOrderCycle', {
      ...period,
      endTime: '2025-04-04 18:00:00',
      workOrderDetailId,
    })
  await move()
  await move()
  const moved = '工单“机房巡检”的周期已修改：2025-03-03 09:00 至 2025-04-04 18:00'
  expect(textsFor('linxm', ...names)).toEqual([[], [], [moved], [moved], [moved]])

  const handOver = async (who: typeof lin, of: typeof lin, to: string) => {
    const transfer = { workOrderDetailPrincipalId: await partOf(of), newPrincipal: idOf(to), isPerpetual: 1 }
    await who.put('/workOrder/workOrderDetailPrincipalTransfer', transfer)
  }
  await handOver(lin, zhao, 'gaoyh')
  await handOver(user('sunrx'), user('sunrx'), 'zhengkx')
  const principalIds = ['chenyn', 'wujj'].map(idOf)
  const removal = { workOrderId, workOrderDetailId, type: 2, principalIds }
  await lin.post('/workOrder/addOrDeleteWorkOrderDetailPrincipal', removal)
  expect(textsFor(...names, 'gaoyh')).toEqual([
    [],
    [moved, noLongerTheirs],
    [moved],
    [moved, noLongerTheirs],
    [],
  ])
})

it('notifies people who are removed from a series, and the others of its new end', async () => {
  const { user, idOf, wait, services } = await openAtNine()
  const principal = ['linxm', 'chenyn', 'zhaozx', 'sunrx'].map(idOf)
  await user('linxm').add({ principal, isRepetition: 2, ...period, ...week })
  wait(2 * day)
  const lin = user('linxm')
  const [{ workOrderId }] = await lin.list()
  const { data } = await lin.get(`/workOrder/getWorkOrderById/${workOrderId}`)
  const change = (form: object) => lin.put('/workOrder/updateByWorkOrder', { ...data, ...form })
  await change({ timeType: 1 })
  const [today, thisWeek] = await lin.list()
  expect(thisWeek.workOrderDetailId).not.toBe(today.workOrderDetailId)
  const others = { title: '夜间巡检', principal: ['chenyn', 'wujj'].map(idOf).join() }
  await change({ timeType: 1, repetitionEndTime: '20:00', ...others })
  const texts = ['linxm', 'chenyn', 'zhaozx', 'sunrx', 'wujj'].map(name => textsTo(services, name))
  const moved = '工单“机房巡检”的周期已修改：2025-03-05 08:00 至 2025-03-05 20:00'
  expect(texts).toEqual([[], [moved], [noLongerTheirs], [noLongerTheirs], []])
})

it('notifies everybody who has not finished when a whole series is deleted, but nobody who is removed from a note', async () => {
  const { user, idOf, wait, services } = await openAtNine()
  await user('linxm').add({ principal: [idOf('chenyn')], isRepetition: 2, ...period })
  const { workOrderDetailPrincipalId } = await user('chenyn').part()
  const transfer = { workOrderDetailPrincipalId, newPrincipal: idOf('zhaozx'), isPerpetual: 1 }
  await user('chenyn').put('/workOrder/workOrderDetailPrincipalTransfer', transfer)
  wait(2 * day)
  const lin = user('linxm')
  await lin.del(`/workOrder/delTWorkOrder/${(await lin.list())[0].workOrderDetailId}`)
  await lin.add({ principal: [idOf('chenyn')], type: 1, hasLimit: 2 })
  const [{ workOrderId, workOrderDetailId }] = await lin.list('type=1')
  const removal = { workOrderId, workOrderDetailId, type: 2, principalIds: [idOf('chenyn')] }
  await lin.post('/workOrder/addOrDeleteWorkOrderDetailPrincipal', removal)
  const deleted = ['工单“机房巡检”已删除，无需继续处理']
  expect(['chenyn', 'zhaozx'].map(name => textsTo(services, name))).toEqual([deleted, deleted])
})

it.each<[isPerpetual: 1 | 2, principals: string[], told: string]>([
  [1, ['陈一诺', '赵子轩', '陈一诺', '陈一诺'], `03-05 的${noLongerTheirs}`],
  [2, ['赵子轩', '赵子轩', '陈一诺', '陈一诺'], noLongerTheirs],
])('hands over one day of a series or all future ones: %d', async (isPerpetual, principals, told) => {
  const { user, idOf, wait, services } = await openAtNine()
  const [lin, chen] = [user('linxm'), user('chenyn')]
  await lin.add({ principal: [idOf('chenyn')], isRepetition: 2, ...period })
  const begun = await chen.part()
  await chen.put('/workOrder/addPrincipalSchedule', { ...begun, schedule: 10 })
  wait(day)
  await lin.list()
  wait(day)

  const before = await lin.list()
  const { workOrderDetailPrincipalId } = await chen.part()
  const transfer = { workOrderDetailPrincipalId, newPrincipal: idOf('zhaozx'), isPerpetual }
  await lin.put('/workOrder/workOrderDetailPrincipalTransfer', transfer)
  expect(textsTo(services, 'chenyn')).toEqual([told])
  wait(day)
  const [tomorrow, ...after] = await lin.list()
  const partsOf = (orders: WorkOrderDetail[]) => orders.map(order => order.workOrderDetailPrincipalVos[0])
  expect(partsOf([tomorrow, ...after]).map(part => part.principalNickName)).toEqual(principals)
  expect(partsOf(after).map(part => part.workOrderDetailPrincipalId)).toEqual(
    partsOf(before).map(part => part.workOrderDetailPrincipalId),
  )
})

it('lets everybody involved do what their phone offers, and people who were involved before only read', async () => {
  const { user, idOf } = await openAtNine()
  const [lin, chen, zhao] = ['linxm', 'chenyn', 'zhaozx'].map(user)
  const [principal, carbon] = [[idOf('chenyn')], [idOf('zhaozx')]]
  await lin.add({ principal, carbon, type: 1, hasLimit: 2 })
  const [{ workOrderId, workOrderDetailId, title }] = await zhao.list('showType=3&type=1')
  const { workOrderDetailPrincipalId } = await chen.part()
  const people = (type: 1 | 2, userName: string) => ({
    workOrderId,
    workOrderDetailId,
    principalIds: [idOf(userName)],
    type,
  })
  const change = '/workOrder/addOrDeleteWorkOrderDetailPrincipal'
  expect(await zhao.post(change, people(2, 'chenyn'))).toMatchObject({ code: 1001 })
  expect(await lin.post(change, people(2, 'chenyn'))).toMatchObject({ code: 1000 })
  const order = { workOrderDetailId, title: '别的标题', type: 3, ...period }
  const comment = { businessId: workOrderDetailId, content: '我来' }

  const { data } = await chen.get(`/workOrder/queryByWorkOrderDetailId/${workOrderDetailId}`)
  expect(data).toMatchObject({ title, readOnly: true })
  for (const refused of [
    chen.post(change, people(1, 'chenyn')),
    chen.put(`/workOrder/markEmphasis/${workOrderDetailId}`),
    chen.put('/workOrder/modifyToWorkOrder', order),
    chen.put(`/workOrder/workOrderDetailPrincipalCancel/${workOrderDetailPrincipalId}`),
    chen.post('/comment/v1/reply', comment),
  ])
    expect(await refused).toMatchObject({ code: 1001 })

  expect(await zhao.post('/comment/v1/reply', comment)).toMatchObject({ code: 1000 })
  expect(await zhao.post(change, people(1, 'sunrx'))).toMatchObject({ code: 1000 })
  expect(await zhao.put('/workOrder/modifyToWorkOrder', order)).toMatchObject({ code: 1000 })
  expect(await lin.list('type=3')).toMatchObject([{ title, ...period }])
})

it('shows only the first people responsible on cards in a chat', async () => {
  const { user, idOf } = await openAtNine()
  const principal = ['chenyn', 'zhaozx', 'sunrx'].map(idOf)
  await user('linxm').add({ principal, description: '<p>巡检</p>'.repeat(1000), ...period })
  const [{ workOrderDetailId }] = await user('sunrx').list('showType=2')
  const { data } = await user('sunrx').get(
    `/workOrder/queryByWorkOrderDetailId/${workOrderDetailId}?inShort=1`,
  )
  expect(data).toMatchObject({ principalCount: 3, readOnly: false })
  expect(data.workOrderDetailPrincipalVos).toHaveLength(2)
  expect(data.description.length).toBeLessThan(1000)
})

it.each<[what: string, fields: object]>([
  ['a day that no month has', { startTime: '2025-99-99 99:99:99' }],
  ['the 31st of April', { endTime: '2025-04-31 18:00:00' }],
  ['an hour that no day has', { isRepetition: 2, repetitionStartTime: '25:00' }],
  ['a text for files', { attachment: 'report.pdf' }],
  ['files that are none', { cooperativeFile: '[1]' }],
])('refuses %s', async (_, fields) => {
  const { user, idOf } = await openAtNine()
  const form = formToWorkOrder({ ...blankWorkOrder(), title: '巡检', principal: [idOf('chenyn')], ...period })
  expect(await user('linxm').post('/workOrder/insertByAddBo', { ...form, ...fields })).toMatchObject({
    code: 1001,
  })
})

it('converts a quick note to a work order', async () => {
  const { user, idOf } = await openAtNine()
  const lin = user('linxm')
  await lin.add({ principal: ['linxm', 'chenyn'].map(idOf), type: 1, hasLimit: 2, ...period })
  const [note] = await lin.list('type=1')
  expect(note).toMatchObject({ startTime: '', status: 1, hasLimit: 2 })
  const { isNeedVoucher, workOrderDetailId, workOrderId, title } = note
  const order = { isNeedVoucher, workOrderDetailId, workOrderId, title, type: 3, ...period }
  const convert = (times: object) => lin.put('/workOrder/modifyToWorkOrder', { ...order, ...times })
  expect(await convert({ endTime: '' })).toMatchObject({ msg: '请选择周期' })
  expect(await convert({ endTime: '2025-03-01 00:00:00' })).toMatchObject({ msg: '开始时间大于结束时间' })
  await convert({})
  expect(await lin.list('type=3')).toMatchObject([{ ...period, hasLimit: 1, initiator: idOf('linxm') }])
  expect(user('chenyn').reasons()).toEqual([1, 1])
})

it('keeps the period of a work order when the repeating note from which it was made changes', async () => {
  const { user, idOf } = await openAtNine()
  const lin = user('linxm')
  const form = { principal: [idOf('linxm')], type: 1, hasLimit: 2, isRepetition: 2 }
  const { data: workOrderId } = await lin.add(form)
  const [note] = await lin.list('type=1')
  await lin.put('/workOrder/modifyToWorkOrder', { ...note, type: 3, ...period })
  const changed = {
    ...blankWorkOrder(),
    ...form,
    title: '机房巡检',
    principal: [idOf('chenyn')],
    workOrderId,
  }
  expect((await lin.put('/workOrder/updateByWorkOrder', formToWorkOrder(changed))).code).toBe(1000)
  const [order] = await lin.list('type=3')
  expect(order).toMatchObject({ ...period, workOrderDetailPrincipalVos: [{ principal: idOf('chenyn') }] })
})

it('lists beside a chat the work that its people share with the user, but not with each other', async () => {
  const { user, idOf } = await openAtNine()
  const order = (from: string, title: string, ...principals: string[]) =>
    user(from).add({ title: `巡检${title}`, principal: principals.map(idOf), ...period })
  await order('linxm', '一', 'chenyn')
  await order('chenyn', '二', 'linxm', 'zhaozx')
  await order('linxm', '三', 'linxm')
  await order('linxm', '四', 'sunrx')
  await user('chenyn').add({
    title: '巡检五',
    principal: [idOf('zhaozx')],
    carbon: [idOf('linxm')],
    ...period,
  })

  const shared = async (...people: string[]) => {
    const ids = ['linxm', ...people].map(idOf).join()
    const query = `showType=4&initiator=${ids}&principal=${ids}`
    return (await user('linxm').list(query)).map(({ title }) => title.slice(2)).join('')
  }
  expect(await shared('chenyn')).toBe('二一')
  expect(await shared('chenyn', 'zhaozx')).toBe('二一')
  expect(await shared('zhaozx')).toBe('')
  expect(await shared('sunrx', 'chenyn')).toBe('四二一')
  expect(await user('linxm').list('showType=4&initiator=&principal=')).toHaveLength(5)
})

it('lets the people responsible read a work order, but only its initiator change the text', async () => {
  const { as, services } = await openCompany()
  const [lin, chen] = ['linxm', 'chenyn'].map(name => as(name))
  const order = { title: '盘点仓库', description: '', hasLimit: 2, isRepetition: 1 }
  await lin.post('/workOrder/insertByAddBo', {
    ...order,
    principal: services.people.byUserName('chenyn').userId,
  })
  const newest = async () => (await chen.get('/workOrder/queryWorkOrderDetailList?showType=2')).data.list[0]
  const { workOrderDetailId } = await newest()
  const edit = { workOrderDetailId, title: '放假一天', description: '' }
  expect((await chen.put('/workOrder/modifyToWorkOrder', edit)).code).toBe(1001)
  expect((await newest()).title).toBe('盘点仓库')
  expect((await lin.put('/workOrder/modifyToWorkOrder', edit)).code).toBe(1000)
})

it('passes a work order on to the successor of its initiator, and notifies the initiator when a person responsible leaves', async () => {
  const { user, idOf, wait, services } = await openAtNine()
  const [chen, lin, zhao] = ['chenyn', 'linxm', 'zhaozx'].map(user)
  await chen.add({ principal: [idOf('zhaozx')], isRepetition: 2, ...period })
  await chen.add({ principal: [idOf('chenyn')], title: '巡检我的工位', ...period })
  await chen.add({ principal: [idOf('chenyn')], title: '每天巡检我的工位', isRepetition: 2, ...period })
  // Earlier versions didn't store whether a work order is only for its initiator.
  const { records } = workOrdersOf(services).occurrences
  for (const id of records.ids()) records.change(id, { isForSelf: undefined })
  services.db.exec("delete from steps where name = 'work orders for oneself'")
  services.migrations.run(services)
  await chen.del('/sys/monitor/v1/online/logoutAndDel')
  wait(day)
  const orders = await user('linxm').list('showType=1')
  expect(orders.map(({ title }) => title)).toEqual(['机房巡检', '机房巡检'])
  const { data } = await lin.get(`/workOrder/getWorkOrderById/${orders[0].workOrderId}`)
  expect(await lin.put('/workOrder/updateByWorkOrder', data)).toMatchObject({ code: 1000 })

  for (const { workOrderDetailPrincipalVos: parts } of await zhao.list('showType=2')) {
    const [{ workOrderDetailPrincipalId }] = parts
    await zhao.put('/workOrder/addPrincipalSchedule', { schedule: 100, workOrderDetailPrincipalId })
  }
  await zhao.del('/sys/monitor/v1/online/logoutAndDel')
  await lin.list()
  const texts = services.db
    .prepare(`select payload from chat_message where receiver = ? and payload like '%已离职%'`)
    .all(services.people.byUserName('linxm').userCode) as { payload: string }[]
  const messages = texts.map(({ payload }) => JSON.parse(payload).text)
  expect(messages[0]).toMatch(/^陈一诺已离职，其工作由您继续处理：.*重复工单1个/)
  expect(messages).toContainEqual(expect.stringMatching(/^赵子轩（已离职），请转派其负责的工单：“机房巡检”/))
  // This sample is only a question, so nobody has to take it over.
  expect(messages.join()).not.toContain('要不要限制次数')
})

it('accepts a friend from another company until they leave, and still shows their name afterwards', async () => {
  const { as, services } = await openCompany()
  const [lin, chen, han] = ['linxm', 'chenyn', 'hanxue'].map(name => services.people.byUserName(name))
  services.chat.friends.befriend(lin.userCode, [han.userCode])
  const order = {
    title: '盘点仓库',
    description: '',
    hasLimit: 2,
    isRepetition: 2,
    repetitionStartTime: '08:00',
  }
  const add = (people: object) => as('linxm').post('/workOrder/insertByAddBo', { ...order, ...people })
  const { data: id } = await add({ principal: `${chen.userId},${han.userId}` })
  const names = async () => (await as('linxm').get(`/workOrder/getWorkOrderById/${id}`)).data.names
  expect(await names()).toEqual({ [han.userId]: '韩雪' })
  services.people.leave(han.userId)
  expect(await names()).toEqual({ [han.userId]: '韩雪（已离职）' })
  for (const leaver of [{ principal: han.userId }, { principal: chen.userId, carbon: han.userId }])
    expect(await add(leaver)).toMatchObject({ code: 1001, msg: '所选人员不在通讯录中' })
})
