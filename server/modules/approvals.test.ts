import { expect, it } from 'vitest'
import type { ApprovalSummary, ApprovalTemplate, WorkflowDetails } from '../../src/api/records/approvals'
import { approvalsOf } from '../approvals/approvals'
import { noticesTo, openCompany } from '../testing'

async function openOnThursday() {
  let now = new Date('2025-03-06T09:00').getTime()
  const { as, services } = await openCompany({ now: () => now })
  const idOf = (userName: string) => services.people.byUserName(userName).userId

  function user(userName: string) {
    const phone = as(userName)
    const details = async (workflowId: string): Promise<WorkflowDetails> =>
      (await phone.get(`/workflow/v1/getWorkflowByWorkflowId?workflowId=${workflowId}`)).data
    const decide = async (workflowId: string, decision: object) => {
      const { details: steps, mod } = await details(workflowId)
      const { workflowDetailId } = steps[mod.detailSort - 1]
      return phone.put('/workflow/v1/updWorkflowStaus', { workflowDetailId, ...decision })
    }
    return {
      ...phone,
      details,
      ask: async (templateName: string, form: object = {}) => {
        const { data } = await phone.post('/workflow/template/v1/workflowTemplateCombo', {
          workflowTemplateName: templateName,
        })
        const [{ workflowTemplateId }]: ApprovalTemplate[] = data
        return phone.post('/workflow/v1/addWorkflow', {
          workflowTemplateId,
          extendTitle: templateName,
          workflowFieldContentBos: [],
          ...form,
        })
      },
      pass: (workflowId: string, more: object = {}) =>
        decide(workflowId, { status: 2, completionProgress: 100, voucher: '', ...more }),
      reject: (workflowId: string) => decide(workflowId, { status: 3, rebutReason: '请改期' }),
      titles: async (operation: number, query = '') => {
        const { data } = await phone.get(`/workflow/v1/list?operation=${operation}&pageSize=999&${query}`)
        return (data.list as ApprovalSummary[]).map(({ extendTitle }) => extendTitle)
      },
    }
  }
  return { user, idOf, services, wait: (hours: number) => (now += hours * 3600_000) }
}

const day = (date: string, duration = 450) => ({
  stime: `2025-03-${date} 09:00:00`,
  etime: `2025-03-${date} 18:00:00`,
  duration,
  leaveDate: `2025-03-${date}`,
})
const leave = (first = '07', last = '10', more = {}) => ({
  leaveInfoEditBo: {
    stime: `2025-03-${first} 09:00:00`,
    etime: `2025-03-${last} 18:00:00`,
    duration: 900,
    reason: '搬家',
    leaveInfoDetailEditBos: [day(first), day(last)],
    ...more,
  },
})
const overtime = (from: string, to: string, duration = 120) => {
  const span = { stime: `2025-03-05 ${from}:00`, etime: `2025-03-05 ${to}:00`, duration }
  return {
    overtimeRecordEditBo: {
      ...span,
      reason: '上线',
      exchangeMethod: 1,
      detailEditBos: [{ ...span, overtimeDate: '2025-03-05' }],
    },
  }
}
const makeup = (date = '03-05', checkinType = 1) => ({
  makeupCardRecordEditBo: {
    attendanceDate: `2025-${date}`,
    makeupCardTime: `2025-${date} 09:00`,
    makeupCardReason: '忘记打卡',
    checkinType,
    commuteTimes: 1,
  },
})

it('passes an approval from step to step, and lets only the current approver decide', async () => {
  const { user, idOf } = await openOnThursday()
  const [chen, lin, ma] = [user('chenyn'), user('linxm'), user('mawj')]
  const { data: id } = await chen.ask('事假申请', leave('07', '10', { leavePerson: idOf('linxm') }))
  const waiting = '事假申请'
  expect(await lin.titles(2)).toContain(waiting)
  expect(await ma.titles(2)).not.toContain(waiting)
  expect(await ma.pass(id)).toMatchObject({ code: 1001 })

  const { details } = await lin.details(id)
  const first = { status: 2, completionProgress: 100, workflowDetailId: details[0].workflowDetailId }
  expect(await lin.pass(id)).toMatchObject({ code: 1000 })
  expect(await lin.put('/workflow/v1/updWorkflowStaus', first)).toMatchObject({ code: 1001 })
  expect(await chen.get(`/workflow/v1/withdrawWorkflow/${id}`)).toMatchObject({ code: 1001 })
  expect((await chen.details(id)).mod).toMatchObject({ status: 1, detailSort: 2 })

  await ma.pass(id)
  expect(await chen.details(id)).toMatchObject({
    mod: { status: 2, detailSort: 2, sponsor: idOf('chenyn') },
    details: [{ approver: idOf('linxm') }, { approver: idOf('mawj'), sponsor: idOf('chenyn') }],
    AdLeaveInfo: { duration: 900, leaveType: 1, details: [{ userId: idOf('chenyn') }, {}] },
  })
  expect(await lin.titles(2)).not.toContain(waiting)
  expect(await lin.titles(4)).toContain(waiting)
  expect(await chen.del(`/workflow/v1/delWorkflow/${id}`)).toMatchObject({ code: 1001 })
})

it('notifies the next approver, and the requester of the result', async () => {
  const { user, services } = await openOnThursday()
  const noticesFor = (userName: string) =>
    noticesTo(services, userName).flatMap(({ description, actionType, optName, status, rebutReason }) =>
      description === 'approval' ? [[actionType, optName, status, rebutReason].join(' ').trim()] : [],
    )
  const everyone = () => ['chenyn', 'linxm', 'mawj'].map(noticesFor)
  // Creating samples sends no notices.
  expect(everyone()).toEqual([[], [], []])
  const { data: id } = await user('chenyn').ask('事假申请', leave())
  await user('linxm').pass(id)
  expect(everyone()).toEqual([[], ['new 陈一诺'], ['pass 林小满 1']])
  await user('mawj').reject(id)
  expect(noticesFor('chenyn')).toEqual(['rebut 马文静 2 请改期'])
  const { data: short } = await user('chenyn').ask('通用申请')
  await user('linxm').pass(short)
  expect(noticesFor('chenyn')).toContain('pass 林小满 2')
  const head = user('zhoumy')
  const { data: own } = await head.ask('通用申请')
  expect(await head.pass(own)).toMatchObject({ code: 1000 })
  expect(noticesFor('zhoumy')).toEqual([])
})

it('notifies the requester and the approver of a comment, but nobody twice', async () => {
  const { user, services } = await openOnThursday()
  const { data: id } = await user('chenyn').ask('事假申请', leave())
  const say = async (userName: string, parentId = '') =>
    (await user(userName).post('/comment/v1/reply', { businessId: id, parentId, content: '附件呢' })).data
  const commentNotices = () =>
    ['chenyn', 'linxm', 'mawj'].map(userName =>
      noticesTo(services, userName)
        .flatMap(({ description, optName }) =>
          description.startsWith('comment') ? [optName ?? 'answer'] : [],
        )
        .sort(),
    )
  const question = await say('linxm')
  expect(commentNotices()).toEqual([['林小满'], [], []])
  await say('chenyn', question)
  expect(commentNotices()).toEqual([['林小满'], ['answer'], []])
  await say('mawj')
  expect(commentNotices()).toEqual([['林小满', '马文静'], ['answer', '马文静'], []])
})

it('reminds the approver once of each step that is overdue', async () => {
  const { user, services, wait } = await openOnThursday()
  const [chen, lin] = [user('chenyn'), user('linxm')]
  const ask = async (extendTitle: string, ...upLimitTime: number[]) =>
    (await chen.ask('事假申请', { extendTitle, upLimitTime, ...leave() })).data as string
  const reminders = async () => {
    await services.jobQueue.settle()
    return ['linxm', 'mawj'].map(userName =>
      noticesTo(services, userName).flatMap(({ description, info }) =>
        description === 'updTime' && info.includes('陈一诺') ? info.split('：')[0] : [],
      ),
    )
  }
  await chen.get(`/workflow/v1/withdrawWorkflow/${await ask('撤回', 60)}`)
  const id = await ask('搬家', 60, 120)
  wait(0.9)
  expect(await reminders()).toEqual([[], []])
  wait(0.2)
  expect(await reminders()).toEqual([['搬家'], []])
  await lin.pass(id)
  wait(1.9)
  expect(await reminders()).toEqual([['搬家'], []])
  // The superior of chenyn decides in place of the leaver.
  await user('mawj').del('/sys/monitor/v1/online/logoutAndDel')
  wait(0.2)
  expect(await reminders()).toEqual([['搬家', '搬家'], []])
  wait(100)
  expect(await reminders()).toEqual([['搬家', '搬家'], []])
})

it('reminds of approvals from earlier versions, unless they were already overdue', async () => {
  const { user, services, wait } = await openOnThursday()
  for (const [extendTitle, limit] of Object.entries({ 早已超时: 60, 即将超时: 180 }))
    await user('chenyn').ask('通用申请', { extendTitle, upLimitTime: [limit] })
  services.db.exec(`delete from agenda where kind = 'approval overdue'`)
  wait(2)
  approvalsOf(services).scheduleMissingReminders()
  await services.jobQueue.settle()
  wait(2)
  await services.jobQueue.settle()
  const infos = noticesTo(services, 'linxm').map(({ info }) => info ?? '')
  expect(infos.filter(info => info.includes('超时：'))).toEqual([
    '即将超时：陈一诺发起的【通用申请】已超时，待你处理',
  ])
})

it('shows the future approvers in the flow', async () => {
  const { user } = await openOnThursday()
  const approvers = async (userName: string, templateName: string) => {
    const phone = user(userName)
    const { data: id } = await phone.ask(templateName, leave())
    const { details, mod } = await phone.details(id)
    const flow = await phone.get(
      `/workflow/template/v1/getInfoByTemplateIdOnAction/${mod.workflowTemplateId}`,
    )
    const names = details.map(({ approverName }) => approverName)
    expect(
      flow.data.workflowNodeTemplates.map((node: { approverName: string }) => node.approverName),
    ).toEqual(names)
    return names.join(' ')
  }
  expect(await approvers('chenyn', '事假申请')).toBe('林小满 马文静')
  expect(await approvers('linxm', '事假申请')).toBe('周明远 马文静')
  expect(await approvers('zhoumy', '事假申请')).toBe('周明远 马文静')
  // This company has no personnel manager.
  expect(await approvers('tangym', '事假申请')).toBe('宋佳宁 宋佳宁')
})

it('passes an approval on to the superior when an approver leaves the company', async () => {
  const { user, services } = await openOnThursday()
  const [chen, lin, zhou] = [user('chenyn'), user('linxm'), user('zhoumy')]
  const { data: id } = await chen.ask('通用申请', { extendTitle: '换工位' })
  const leaver = user('wujj')
  const { records } = approvalsOf(services).templates
  const companyId = services.people.byUserName('wujj').companyId
  const { id: templateId } = records.find({ companyId, where: { workflowTemplateName: '通用申请' } })!
  records.change(templateId, { nodes: [{ personType: 4 }] })
  await leaver.ask('通用申请', { extendTitle: '结清垫款' })
  await leaver.del('/sys/monitor/v1/online/logoutAndDel')
  await lin.del('/sys/monitor/v1/online/logoutAndDel')
  expect(await zhou.titles(2)).toEqual(expect.arrayContaining(['换工位', '结清垫款']))
  const notice = { extendTitle: '换工位', actionType: 'pass', status: 1, optName: '陈一诺' }
  expect(noticesTo(services, 'zhoumy')).toContainEqual(expect.objectContaining(notice))
  expect(await zhou.pass(id)).toMatchObject({ code: 1000 })
})

it('lets only the approver reject a request, and only the requester withdraw and delete it', async () => {
  const { user } = await openOnThursday()
  const [chen, lin] = [user('chenyn'), user('linxm')]
  const { data: rejected } = await chen.ask('加班申请', overtime('19:00', '21:00'))
  expect(await chen.reject(rejected)).toMatchObject({ code: 1001 })
  await lin.reject(rejected)
  expect(await chen.details(rejected)).toMatchObject({
    mod: { status: 3 },
    details: [{ status: 3, rebutReason: '请改期' }, { status: 1 }],
  })
  expect(await lin.del(`/workflow/v1/delWorkflow/${rejected}`)).toMatchObject({ code: 1001 })
  expect(await chen.del(`/workflow/v1/delWorkflow/${rejected}`)).toMatchObject({ code: 1000 })

  const { data: withdrawn } = await chen.ask('加班申请', overtime('19:00', '21:00'))
  expect(await lin.get(`/workflow/v1/withdrawWorkflow/${withdrawn}`)).toMatchObject({ code: 1001 })
  await chen.get(`/workflow/v1/withdrawWorkflow/${withdrawn}`)
  expect((await chen.details(withdrawn)).mod.status).toBe(4)
  expect(await lin.pass(withdrawn)).toMatchObject({ code: 1001 })
})

it('requires files in some steps, lets an approver create a to-do, and completes a partial approval later', async () => {
  const { user, idOf, services } = await openOnThursday()
  const [chen, lin, he] = [user('chenyn'), user('linxm'), user('hejs')]
  const { data: fields } = await chen.post('/workflow/template/v1/workflowTemplateCombo', {
    workflowTemplateName: '采购',
  })
  const { data } = await chen.get(`/workflow/template/v1/getInfoTitleById/${fields[0].workflowTitleId}`)
  const [thing, , until] = data.workflowTemplateFields
  expect(await chen.ask('采购申请')).toMatchObject({ msg: '请填写物品' })
  const { data: id } = await chen.ask('采购申请', {
    workflowFieldContentBos: [
      { workflowTemplateFieldId: thing.workflowTemplateFieldId, textContent: '键盘' },
      {
        workflowTemplateFieldId: until.workflowTemplateFieldId,
        timeContent: new Date('2025-03-20T10:00').toISOString(),
      },
    ],
  })
  expect((await chen.details(id)).fields[2].timeContent).toBe('2025-03-20 10:00:00')

  await lin.pass(id, { completionProgress: 80 })
  const { details } = await lin.details(id)
  const finish = (phone: typeof lin, specialApproval: 0 | 1) =>
    phone.put('/workflow/v1/updWorkflowCompletionProgress', {
      workflowDetailId: details[0].workflowDetailId,
      specialApproval,
    })
  expect(await finish(chen, 0)).toMatchObject({ code: 1001 })
  expect(await finish(lin, 1)).toMatchObject({ code: 1001 })
  expect(await finish(chen, 1)).toMatchObject({ code: 1000 })
  expect(await finish(lin, 0)).toMatchObject({ code: 1001 })

  const todo = {
    content: '下单',
    sender: idOf('chenyn'),
    reciever: idOf('hejs'),
    demandStartTime: '2025-03-06 09:00',
    demandEndTime: '2025-03-13 09:00',
  }
  expect(await he.post('/todos/v1/add', todo)).toMatchObject({ code: 1001 })
  expect(await he.pass(id)).toMatchObject({ msg: '请上传附件' })
  expect(await he.pass(id, { voucher: '/files/a.pdf' })).toMatchObject({ code: 1000 })
  expect(
    await he.get(`/workflow/template/v1/workflowAgencyjobByTemplateId/${details[1].workflowNodeTemplateId}`),
  ).toMatchObject({ data: { principal: 1 } })
  expect(await he.post('/todos/v1/add', todo)).toMatchObject({ code: 1000 })
  // Only this notice leads the approver to it.
  expect(noticesTo(services, 'hejs').map(({ hint }) => hint)).toContain('您有新的工单')
  // After chenyn has left, their superior is the to-do's sender.
  await chen.del('/sys/monitor/v1/online/logoutAndDel')
  const { data: jobId } = await he.post('/todos/v1/add', todo)
  expect((await he.get(`/todos/v1/getInfo/${jobId}`)).data.sender).toBe(idOf('linxm'))
})

it.each<[what: string, template: string, first: object, second: object, refusal: string]>([
  ['leave on a day of leave', '事假申请', leave(), leave('10', '11'), '当前时间段已有请假信息'],
  ['more than the balance', '调休假申请', {}, leave(), '假期余额不足！'],
  ['leave without its proof', '病假申请', {}, leave(), '请上传附件'],
  ['leave that ends first', '事假申请', {}, leave('10', '07'), '开始时间大于结束时间'],
  [
    'overtime around another',
    '加班申请',
    overtime('19:00', '21:00'),
    overtime('18:00', '22:00'),
    '已与之前申请加班时间重叠',
  ],
  ['a card after its time', '补卡申请', {}, makeup('02-26'), '补卡申请时间已超过7天'],
  [
    'an old card by the time of another day',
    '补卡申请',
    {},
    {
      makeupCardRecordEditBo: {
        ...makeup('01-14').makeupCardRecordEditBo,
        makeupCardTime: '2025-03-05 18:00',
      },
    },
    '补卡申请时间已超过7天',
  ],
  ['a card before its time', '补卡申请', {}, makeup('03-07'), '补卡时间还没有到'],
  ['a second card for a clock', '补卡申请', makeup(), makeup(), '该班次已申请补卡'],
  ['more hours than the overtime has', '加班申请', {}, overtime('18:00', '21:00', 1800), '时长不能超过3小时'],
  [
    'more hours than the leave has',
    '事假申请',
    {},
    leave('07', '10', { duration: 1200 }),
    '时长不能超过18小时',
  ],
  [
    'leave on days outside of its time',
    '事假申请',
    {},
    leave('07', '10', { leaveInfoDetailEditBos: [day('06')] }),
    '请假详情与请假时间不符',
  ],
  [
    'a day off without its hours',
    '年假申请',
    {},
    leave('07', '10', { duration: 6, leaveInfoDetailEditBos: [day('07', 6)] }),
    '请假详情与请假时间不符',
  ],
  [
    'a card for a clock that the shift does not have',
    '补卡申请',
    {},
    { makeupCardRecordEditBo: { ...makeup().makeupCardRecordEditBo, commuteTimes: 2 } },
    '班次已有变化，请刷新后重试',
  ],
  ['a form that is not there', '外出申请', {}, leave(), '提交的内容有误，请返回后重试'],
])('refuses %s', async (_, template, first, second, refusal) => {
  const { user } = await openOnThursday()
  const chen = user('chenyn')
  await chen.ask(template, first)
  expect(await chen.ask(template, second)).toMatchObject({ msg: refusal })
})

it('keeps one leave request when its edited form is resubmitted, until somebody has decided', async () => {
  const { user } = await openOnThursday()
  const [chen, lin] = [user('chenyn'), user('linxm')]
  const { data } = await chen.post('/workflow/template/v1/workflowTemplateCombo', {
    workflowTemplateName: '事假申请',
  })
  const saving = chen.lossyForm()
  const save = (extendTitle: string, form: object) =>
    saving.post('/workflow/v1/addWorkflow', {
      workflowTemplateId: data[0].workflowTemplateId,
      extendTitle,
      ...form,
    })
  await save('搬家', leave())
  const { data: id } = await save('搬家和装修', leave('07', '10', { reason: '两天' }))
  expect(await lin.titles(2, 'keyword=搬家')).toEqual(['搬家和装修'])
  const deciding = lin.lossyForm()
  const reject = (rebutReason: string) =>
    deciding.put('/workflow/v1/updWorkflowStaus', { status: 3, workflowDetailId: `${id}-1`, rebutReason })
  await reject('请改期')
  for (const again of [reject('请改到下周'), save('搬家', leave())])
    expect(await again).toMatchObject({ msg: '刚才已提交成功，请返回列表查看' })
})

it('counts leave after midnight as part of the night shift, and only once', async () => {
  const { user } = await openOnThursday()
  const he = user('hejs')
  const hours = { stime: '2025-03-07 02:00:00', etime: '2025-03-07 06:00:00', duration: 240 }
  const night = {
    leaveInfoEditBo: {
      ...hours,
      reason: '看病',
      leaveInfoDetailEditBos: [{ ...hours, leaveDate: '2025-03-06' }],
    },
  }
  const { data: id } = await he.ask('事假申请', night)
  expect(await he.ask('事假申请', night)).toMatchObject({ msg: '当前时间段已有请假信息' })
  const path = 'getPersonalAttendanceRecord?STime=2025-03-06&etiem=2025-03-06&timeType=2'
  expect((await he.get(`/attendanceNew/checkinRecord/${path}`)).data).toMatchObject([
    { leaveInfoDetailVos: [{ workflowId: id }] },
  ])
})

it('changes the attendance only after the approval, but counts pending requests in other forms at once', async () => {
  const { user } = await openOnThursday()
  const [chen, lin, ma] = [user('chenyn'), user('linxm'), user('mawj')]
  const days = async () =>
    (
      await chen.get(
        '/attendanceNew/checkinRecord/getPersonalAttendanceRecord?STime=2025-03-07&etiem=2025-03-10&timeType=2',
      )
    ).data
  await chen.ask('事假申请', leave())
  expect(await days()).toMatchObject([
    { date: '2025-03-07', shiftType: 1, leaveInfoDetailVos: [{ etime: '2025-03-07 18:00:00' }] },
    { date: '2025-03-08', shiftType: 2, shiftVo: { shiftTimeVos: [] }, leaveInfoDetailVos: [] },
    { shiftType: 2 },
    { shiftVo: { shiftTimeVos: [{ officeTime: '09:00' }] }, leaveInfoDetailVos: [{}] },
  ])

  const balance = async (year = '') =>
    (await chen.get(`/attendanceNew/adLeaveRule/getEmployeeReservedLeave?year=${year}`)).data.data.list[0]
  const { data: worked } = await chen.ask('加班申请', overtime('19:00', '21:00'))
  expect(await balance()).toMatchObject({ compensatoryLeave: 0, annualLeave: 4500 })
  await lin.pass(worked)
  await ma.pass(worked)
  await chen.ask('年假申请', leave('11', '12', { duration: 6 }))
  expect(await balance()).toMatchObject({ compensatoryLeave: 120, annualLeave: 3600 })
  // A leave is deducted from the year in which it begins.
  const [stime, etime] = ['2025-12-31 09:00:00', '2026-01-01 18:00:00']
  const leaveInfoDetailEditBos = ['2025-12-31', '2026-01-01'].map(date => ({
    ...day(''),
    stime: `${date} 09:00:00`,
    etime: `${date} 18:00:00`,
    leaveDate: date,
  }))
  await chen.ask('年假申请', leave('', '', { stime, etime, leaveInfoDetailEditBos }))
  expect([await balance(), await balance('2026')]).toMatchObject([
    { annualLeave: 2700 },
    { annualLeave: 4500 },
  ])

  const clocks = () =>
    chen.get('/attendanceNew/checkinRecord/queryList?attendanceDate=2025-03-05').then(({ data }) => data)
  const { data: card } = await chen.ask('补卡申请', makeup())
  expect(await clocks()).toEqual([])
  await lin.pass(card)
  expect(await clocks()).toMatchObject([
    {
      checkinRecordDetailsVos: [
        { workflowId: card, cardPunchingMethod: 2, checkinTime: '2025-03-05 09:00:00', checkinStatus: 1 },
      ],
    },
  ])
  await chen.ask('补卡申请', makeup('03-04'))
  await chen.ask('补卡申请', makeup('03-04', 2))
  expect(await chen.ask('补卡申请', makeup('03-03'))).toMatchObject({ msg: '当月申请补卡次数已超过3次' })
})

it('finds approvals by text, kind, status and day', async () => {
  const { user, wait } = await openOnThursday()
  const chen = user('chenyn')
  const ask = (extendTitle: string) => chen.ask('通用申请', { extendTitle })
  await ask('换工位')
  wait(24)
  const { data: id } = await ask('换显示器')
  await user('linxm').reject(id)
  expect(await chen.titles(1, 'keyword=换')).toEqual(['换显示器', '换工位'])
  expect(await chen.titles(1, 'keyword=通用&status=1')).toEqual(['换工位'])
  expect(await chen.titles(1, 'workflowType=2&startTime=2025-03-07&endTime=2025-03-07')).toEqual(['换显示器'])
  expect(await user('linxm').titles(2, 'keyword=陈一诺')).toEqual(['换工位'])
  // A user of another company, and a visitor.
  for (const stranger of ['songjn', 'lusq']) expect(await user(stranger).details(id)).toBeUndefined()
})
