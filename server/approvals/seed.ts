import type { TemplateField } from '../../src/api/records/approvals'
import { formatDate } from '../../src/app/formatting/dates'
import { leaveHoursByDay, overtimeHours, totalHours } from '../../src/components/approvals/rules/hours'
import { leaveTypeList, toMinutes } from '../../src/components/approvals/rules/records'
import { attendanceOf } from '../attendance/attendance'
import { forSamples, type Services } from '../services'
import { approvalsOf } from './approvals'
import { approvalForm } from './requests'
import { Templates, type Node, type Template } from './templates'

const hour = 60
const day = 24 * hour

const superior: Node = { personType: 2, limitTime: day }
const personnel: Node = { personType: 3, postName: '人事主管', limitTime: day }
const finance: Node = { personType: 3, postName: '财务主管', limitTime: 2 * day }

const field = (fieldName: string, fieldType: TemplateField['fieldType'], isRequired: 0 | 1 = 0) => ({
  fieldName,
  fieldType,
  isRequired,
})

const builtInTemplate = (
  workflowTemplateName: string,
  [workflowType, workflowSubtype]: [number, number],
  nodes: Node[],
): Template => ({
  workflowTemplateName,
  workflowType,
  workflowSubtype,
  templateType: 2,
  fields: [],
  nodes,
})

const templates: Template[] = [
  ...leaveTypeList.map(({ label, value }) =>
    builtInTemplate(`${label}申请`, [1, value], [superior, personnel]),
  ),
  builtInTemplate('外出申请', [4, 1], [superior]),
  builtInTemplate('出差申请', [4, 2], [superior, { ...finance, copies: ['行政专员'] }]),
  builtInTemplate('加班申请', [4, 3], [superior, personnel]),
  builtInTemplate('补卡申请', [4, 4], [superior]),
  {
    workflowTemplateName: '采购申请',
    workflowType: 3,
    workflowSubtype: 1,
    templateType: 1,
    fields: [
      field('物品', 1, 1),
      field('采购金额', 2, 1),
      field('期望到货', 3),
      field('报价单', 4),
      field('使用期间', 5),
      field('相关工作流', 6),
    ],
    nodes: [
      superior,
      {
        personType: 3,
        postName: '行政专员',
        limitTime: 2 * day,
        remark: '<p>比较至少<b>三家</b>供应商，上传盖章的报价单。</p><p>优先选择有现货的供应商。</p>',
        isVoucher: true,
        todo: {
          agencyjobTag: '105',
          agencyjobContent: '下单并登记入库',
          principal: 1,
          startTimeOption: 1,
          startTimeUtil: 2,
          startTimeVaule: 0,
          endTimeUtil: 3,
          endTimeVaule: 1,
        },
      },
      { ...finance, copies: ['总经理'] },
    ],
  },
  {
    workflowTemplateName: '通用申请',
    workflowType: 2,
    workflowSubtype: 1,
    templateType: 1,
    fields: [field('说明', 1), field('附件', 4)],
    nodes: [superior],
  },
]

export function seedTemplates(services: Services, companyId: string) {
  const { records } = new Templates(services)
  for (const template of templates) records.insert(template, { companyId })
}

export interface ApprovalSample {
  from: string
  template: string
  title: string
  daysAgo: number
  fields?: Record<string, object>
  amount?: string
  urgency?: 0 | 1 | 2
  /** For each step the progress in percent, or 驳回 (rejected). 撤回: withdrawn by the requester. */
  decisions?: (number | '驳回' | '撤回')[]
  /** Begin and end of the absence or overtime. Days count from today. */
  span?: [days: number, time: string, lastDays: number, lastTime: string]
  reason?: string
  /** 1 time off, 2 pay. */
  exchangeMethod?: 1 | 2
  /** For a forgotten clock-in or clock-out. */
  card?: { attendanceDate: string; makeupCardTime: string; checkinType: 1 | 2 }
}

const samples: ApprovalSample[] = [
  {
    from: 'sunrx',
    template: '加班申请',
    title: '支付接口上线',
    daysAgo: 40,
    span: [-40, '18:30', -40, '21:30'],
    reason: '配合夜间切换',
    decisions: [100, 100],
  },
  {
    from: 'linxm',
    template: '采购申请',
    title: '测试手机 3 台',
    daysAgo: 12,
    fields: { 物品: { textContent: '不同系统版本的测试手机' }, 采购金额: { numberContent: 8700 } },
    amount: '8700',
    decisions: [100],
  },
  {
    from: 'linxm',
    template: '出差申请',
    title: '拜访启明医疗',
    daysAgo: 9,
    span: [-6, '08:00', -5, '20:00'],
    reason: '需求确认',
    decisions: [100, 100],
  },
  {
    from: 'linxm',
    template: '年假申请',
    title: '回老家',
    daysAgo: 8,
    span: [-7, '09:00', -7, '18:00'],
    reason: '家里有事',
    decisions: ['驳回'],
  },
  {
    from: 'wujj',
    template: '通用申请',
    title: '借用会议室投影仪',
    daysAgo: 5,
    fields: { 说明: { textContent: '周五演示用' } },
    decisions: [80],
  },
  {
    from: 'chenyn',
    template: '外出申请',
    title: '到客户现场取日志',
    daysAgo: 3,
    span: [-3, '14:00', -3, '17:00'],
    reason: '现场网络不通外网',
    decisions: ['撤回'],
  },
  {
    from: 'zhaozx',
    template: '事假申请',
    title: '办理居住证',
    daysAgo: 1,
    span: [2, '09:00', 2, '18:00'],
    reason: '需要本人到场',
    urgency: 1,
  },
  {
    from: 'sunrx',
    template: '采购申请',
    title: '备份服务器硬盘',
    daysAgo: 0,
    fields: { 物品: { textContent: '8 TB 硬盘 4 块' }, 采购金额: { numberContent: 5200 } },
    amount: '5200',
    urgency: 2,
  },
]

export function seedApprovals(services: Services, company: string) {
  if (services.people.hasSamplePeople(company)) addApprovalSamples(services, company, samples)
}

export function addApprovalSamples(services: Services, companyId: string, samples: ApprovalSample[]) {
  const { people, now } = services
  let clock = now()
  const pastServices = forSamples(services, () => clock)
  const approvals = approvalsOf(pastServices)
  const attendance = attendanceOf(services)
  const dayOf = (days: number) => {
    const date = new Date(now())
    date.setDate(date.getDate() + days)
    return formatDate(date, 'YYYY-MM-DD')
  }

  for (const {
    from,
    template: name,
    title,
    daysAgo,
    fields = {},
    amount,
    urgency,
    decisions = [],
    ...sample
  } of samples) {
    clock = new Date(`${dayOf(-daysAgo)}T09:20`).getTime()
    // Before 09:20, approvals of today would be in the future.
    clock = Math.min(clock, now())
    const sponsor = people.byUserName(from)
    const template = approvals.templates.records.find({ companyId, where: { workflowTemplateName: name } })!
    const [days, time, lastDays, lastTime] = sample.span ?? [0, '', 0, '']
    const [stime, etime] = [`${dayOf(days)} ${time}:00`, `${dayOf(lastDays)} ${lastTime}:00`]
    const span = { stime, etime, duration: 180, reason: sample.reason }
    const period = { from: dayOf(days), to: dayOf(lastDays) }
    const shiftDays = sample.span ? attendance.days(sponsor.userId, period, { waiting: true }) : []
    const leaveDays = leaveHoursByDay(shiftDays, stime, etime, template.workflowSubtype, sponsor.userId)
    const overtimeDay = { overtimeDate: dayOf(days), stime: time, etime: lastTime }
    const overtime = toMinutes(overtimeHours(overtimeDay, shiftDays))
    const id = approvals.create(
      sponsor,
      approvalForm.parse({
        workflowTemplateId: template.id,
        extendTitle: title,
        extendAmount: amount,
        extendAmountLabel: amount && '采购金额',
        urgency,
        workflowFieldContentBos: approvals.templates.fieldsOf(template).map(field => ({
          workflowTemplateFieldId: field.workflowTemplateFieldId,
          ...fields[field.fieldName],
        })),
        makeupCardRecordEditBo: sample.card && { ...sample.card, makeupCardReason: sample.reason },
        ...(sample.span && {
          leaveInfoEditBo: {
            ...span,
            duration: toMinutes(totalHours(leaveDays)),
            leaveInfoDetailEditBos: leaveDays.map(day => ({ ...day, duration: toMinutes(day.duration) })),
          },
          outingRecordEditBo: span,
          businessTripRecordEditBo: {
            ...span,
            departureLocation: '上海',
            destinationLocation: '杭州',
            transportationMethod: 2,
          },
          overtimeRecordEditBo: {
            ...span,
            duration: overtime,
            exchangeMethod: sample.exchangeMethod ?? 1,
            detailEditBos: [{ stime, etime, duration: overtime, overtimeDate: dayOf(days) }],
          },
        }),
      }),
    )
    for (const step of decisions) {
      clock = Math.min(clock + 3 * 3600_000, now())
      if (step === '撤回') {
        approvals.withdraw(sponsor, id)
        continue
      }
      const { details, mod } = approvals.get(sponsor, id)
      const { approver, workflowDetailId } = details[mod.detailSort - 1]
      const decision =
        step === '驳回'
          ? ({ status: 3, rebutReason: '当天有版本发布，请改期' } as const)
          : ({ status: 2, completionProgress: step, voucher: '', timeoutTime: '' } as const)
      approvals.decide(people.user(approver)!, { workflowDetailId, ...decision })
    }
  }
  // Runs reminders that are already due. With `forSamples`, these notify nobody.
  clock = now()
  pastServices.jobQueue.run(Infinity)
}
