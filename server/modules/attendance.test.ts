import { expect, it } from 'vitest'
import type { AttendanceStatistics, CheckinRecordVo } from '../../src/api/records/attendance'
import { dayWithFlags, dayStatus } from '../../src/features/attendance/rules/status'
import { addApprovalSamples, type ApprovalSample } from '../approvals/seed'
import { noticesTo, openCompany } from '../testing'

async function openAt(time: string) {
  let now = new Date(time).getTime()
  const { as, services } = await openCompany({ now: () => now })

  function user(userName: string) {
    const phone = as(userName)
    const records = '/attendanceNew/checkinRecord'
    const log = async (date: string): Promise<CheckinRecordVo | undefined> =>
      (await phone.get(`${records}/queryList?attendanceDate=${date}`)).data[0]
    return {
      ...phone,
      log,
      /** Clocks in or out as the app does: the first request of a day creates the record. */
      async clock(date: string, checkinType: 1 | 2, more = {}) {
        const inside = { latitude: 31.2354, longitude: 121.5016, location: '晨光科技总部' }
        const detail = { checkinType, commuteTimes: 1, ...inside, ...more }
        const record = await log(date)
        return record
          ? phone.post(`${records}/addOrupdSinglePunchRecord`, {
              ...detail,
              checkinRecordId: record.checkinRecordId,
            })
          : phone.post(`${records}/addCheckinRecord`, { attendanceDate: date, detailsEditBo: detail })
      },
      month: async (month: string): Promise<AttendanceStatistics> =>
        (await phone.get(`${records}/personalAttendanceStatistics?timeType=3&month=${month}`)).data,
      reminders: () =>
        noticesTo(services, userName)
          .filter(({ description }) => description === 'attendanceReminder')
          .map(({ adReminderType, checkinType }) => [adReminderType, checkinType]),
    }
  }
  return { user, services, set: (time: string) => (now = new Date(time).getTime()) }
}

it('keeps one record per day, with all attempts to clock in and out', async () => {
  const { user, set } = await openAt('2025-03-05T08:50')
  const chen = user('chenyn')
  await chen.clock('2025-03-05', 1, {
    checkinStatus: 3,
    checkinTime: '2025-03-05 01:00:00',
    userId: 'somebody',
  })
  set('2025-03-05T17:40')
  await chen.clock('2025-03-05', 2, { latitude: 30 })
  set('2025-03-05T18:01')
  await chen.clock('2025-03-05', 2)
  // A retry after a lost response.
  await chen.post('/attendanceNew/checkinRecord/addCheckinRecord', {
    attendanceDate: '2025-03-05',
    detailsEditBo: { checkinType: 1, commuteTimes: 1, latitude: 31.2354, longitude: 121.5016 },
  })
  const { checkinRecordDetailsVos: clocks } = (await chen.log('2025-03-05'))!
  expect(clocks).toMatchObject([
    {
      checkinType: 1,
      checkinStatus: 2,
      lateArrivalTime: 541,
      checkinRecordDetailsHis: [
        { checkinStatus: 1, checkinTime: '2025-03-05 08:50:00' },
        { checkinStatus: 2 },
      ],
    },
    {
      checkinType: 2,
      checkinStatus: 1,
      locationStatus: 1,
      checkinRecordDetailsHis: [
        { checkinStatus: 3, earlyLeaveTime: 20, locationStatus: 2 },
        { locationStatus: 1 },
      ],
    },
  ])
})

it('stores a night shift on the day on which it begins, and refuses to clock outside of the user’s own shifts', async () => {
  const { user, set } = await openAt('2025-03-04T21:55')
  const he = user('hejs')
  await he.clock('2025-03-04', 1)
  set('2025-03-05T06:01')
  await he.clock('2025-03-04', 2)
  const record = (await he.log('2025-03-04'))!
  expect(record.checkinRecordDetailsVos.map(({ checkinStatus }) => checkinStatus)).toEqual([1, 1])
  const { checkinRecordId } = record
  const foreign = { checkinRecordId, checkinType: 1, commuteTimes: 1, latitude: 31, longitude: 121 }
  const chen = user('chenyn')
  expect(await chen.post('/attendanceNew/checkinRecord/addOrupdSinglePunchRecord', foreign)).toMatchObject({
    msg: '打卡记录不存在，请刷新后重试',
  })
  expect(await chen.clock('2025-03-04', 2)).toMatchObject({ msg: '打卡日期已过，请刷新后重试' })
  expect(await user('zhengkx').clock('2025-03-05', 1)).toMatchObject({
    msg: '自由班制上班打卡不能早于08:00',
  })
  expect(await chen.clock('2025-03-05', 1, { commuteTimes: 2 })).toMatchObject({
    msg: '班次已有变化，请刷新后重试',
  })
})

it('shows the same shift on the older attendance pages', async () => {
  const { user } = await openAt('2025-03-05T05:50')
  const he = user('hejs')
  const today = async () => (await he.get('/attendance/clock/anyDay?anyDay=2025-03-05')).data
  expect(await today()).toMatchObject({ workDay: '2025-03-04', attendance: [{}, { thisTime: 1 }] })
  const clock = { attendanceType: '2', timePart: '06:00', latitude: '31.24', longitude: '121.5' }
  await he.post('/attendance/clock/record', clock)
  const record = (await he.log('2025-03-04'))!
  expect(record.checkinRecordDetailsVos).toMatchObject([{}, { checkinType: 2, earlyLeaveTime: 10 }])
  const file = encodeURIComponent(`/files/${'a'.repeat(32)}.pdf/${encodeURIComponent('证明,1.pdf')}`)
  const { data: card } = await he.get(
    `/attendance/clock/replaceRecord?id=2025-03-04_1_1&remark=忘记了&fileUrl=${file}`,
  )
  expect((await he.get(`/workflow/v1/getWorkflowByWorkflowId?workflowId=${card}`)).data).toMatchObject({
    mod: { status: 1 },
    AdMakeupCardRecord: {
      attendanceDate: '2025-03-04',
      makeupCardTime: '2025-03-04 22:00:00',
      attachment: expect.stringContaining('"name":"证明,1.pdf"'),
    },
  })
  // On days off, people may be up to 1,440 minutes late or early.
  const { attendance } = (await he.get('/attendance/clock/anyDay?anyDay=2025-03-08')).data
  expect(attendance[0]).toMatchObject({ late: 1440, early: 1440 })
})

it('shows each day of a month, and totals that match', async () => {
  const { user } = await openAt('2025-03-20T12:00')
  const lin = await user('linxm').month('2025-03')
  const days = lin.personalAttendanceRecordVos
  const now = new Date('2025-03-20T12:00').getTime()
  expect(days).toHaveLength(31)
  expect(days.at(-1)).toMatchObject({
    date: '2025-03-31',
    shiftType: 1,
    shiftId: 'day',
    hireDate: '2025-01-18',
  })
  const dots = days.map(day => dayStatus(dayWithFlags(day, now), now)?.label)
  expect(new Set(dots)).toEqual(new Set(['正常', '迟到', '早退', '请假', '异常', '缺卡', '缺勤', undefined]))
  expect(lin).toMatchObject({
    restDays: 6,
    absenteeismCount: dots.filter(label => label === '缺勤').length,
    cardReplenishmentRequestCount: 1,
    overtimeApplyDuration: 150,
    actualOvertimeDuration: 150,
    actualOvertimePayDuration: 150,
  })
})

it('keeps a night shift open during the overtime after it, and reminds of its end later', async () => {
  const { user, services, set } = await openAt('2025-03-04T21:50')
  const he = user('hejs')
  await he.clock('2025-03-04', 1)
  const overtime: ApprovalSample = {
    from: 'hejs',
    template: '加班申请',
    title: '交接',
    daysAgo: 0,
    span: [1, '06:00', 1, '11:00'],
    reason: '同事生病',
  }
  addApprovalSamples(services, services.people.byUserName('hejs').companyId, [overtime])
  for (const [time, told] of [
    ['2025-03-05T06:00:05', []],
    ['2025-03-05T06:30:05', []],
    ['2025-03-05T11:00:05', [[7, 2]]],
    [
      '2025-03-05T11:30:05',
      [
        [7, 2],
        [4, 2],
      ],
    ],
  ] as const) {
    set(time)
    await services.jobQueue.settle()
    expect(he.reminders()).toEqual(told)
  }
  set('2025-03-05T14:59')
  expect(await he.clock('2025-03-04', 2)).toMatchObject({ code: 1000 })
  expect((await he.log('2025-03-04'))!.checkinRecordDetailsVos).toMatchObject([{}, { checkinStatus: 1 }])
})

it('reminds people until they have clocked in or out', async () => {
  const { user, services, set } = await openAt('2025-03-05T08:00')
  const [chen, lin, zhao] = ['chenyn', 'linxm', 'zhaozx'].map(user)
  /** Sets the clock and waits until jobs have sent the notices. */
  async function pass(time: string, who: typeof chen, expected: unknown[]) {
    set(time)
    services.jobQueue.run()
    await expect.poll(who.reminders).toEqual(expected)
  }
  const morning: ApprovalSample = {
    from: 'zhaozx',
    template: '事假申请',
    title: '上午看牙',
    daysAgo: 1,
    span: [0, '09:00', 0, '12:00'],
    reason: '预约',
    decisions: [100, 100],
  }
  addApprovalSamples(services, services.people.byUserName('zhaozx').companyId, [morning])
  await pass('2025-03-05T08:50:05', chen, [[7, 1]])
  await chen.clock('2025-03-05', 1)
  const missing = [
    [7, 1],
    [4, 1],
  ]
  await pass('2025-03-05T09:30:05', lin, missing)
  set('2025-03-05T13:40')
  await zhao.clock('2025-03-05', 1)
  await pass('2025-03-05T18:00:05', lin, [...missing, [7, 2]])
  await chen.clock('2025-03-05', 2)
  expect(chen.reminders()).toEqual([
    [7, 1],
    [7, 2],
    [6, 2],
  ])
  await zhao.clock('2025-03-05', 2)
  expect(zhao.reminders()).toEqual([
    [7, 2],
    [6, 2],
  ])
  const day = [...missing, [7, 2], [4, 2], [3, undefined]]
  await pass('2025-03-05T18:30:05', lin, day.slice(0, 4))
  await pass('2025-03-06T00:00:05', lin, day)
  // On Friday, the server was down until the evening. On Saturday, nobody works.
  for (const time of ['2025-03-07T20:00', '2025-03-08T08:50:05']) await pass(time, lin, day)
  await pass('2025-03-10T08:50:05', lin, [...day, [7, 1]])
})
