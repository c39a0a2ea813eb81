import { formatDate } from '../../src/app/formatting/dates'
import { approvalsOf } from '../approvals/approvals'
import { approvalForm } from '../approvals/requests'
import { forSamples, type Services } from '../services'
import { contactsOf } from './contacts'
import { customersOf } from './customers'
import { visitForm } from './visitRequests'
import { visitsOf, type Visit } from './visits'

interface Sample extends Pick<Visit, 'purpose' | 'address' | 'latitude' | 'longitude'> {
  customerName: string
  from: string
  template: '外出申请' | '出差申请'
  /** Days from today, and the time. */
  start: [days: number, time: string]
  end: [days: number, time: string]
  minutes: number
  peers: string[]
  /** The outcome of the approval. By default, there is none yet. */
  decision?: 'passed' | 'rejected'
}

const samples: Sample[] = [
  {
    from: 'linxm',
    template: '外出申请',
    start: [3, '09:00'],
    end: [3, '12:00'],
    minutes: 180,
    purpose: '回访设备运行情况',
    customerName: '北辰制造',
    address: '苏州市工业园区星湖街 328 号',
    latitude: 31.30237,
    longitude: 120.71549,
    peers: [],
    decision: 'passed',
  },
  {
    from: 'liusy',
    template: '外出申请',
    start: [4, '13:00'],
    end: [4, '15:00'],
    minutes: 120,
    purpose: '看试用的两个校区',
    customerName: '云帆教育',
    address: '南京市鼓楼区中山北路 200 号',
    latitude: 32.07238,
    longitude: 118.76731,
    peers: [],
    decision: 'rejected',
  },
  {
    from: 'liusy',
    template: '外出申请',
    start: [2, '14:00'],
    end: [2, '17:00'],
    minutes: 180,
    purpose: '演示 2.2 版',
    customerName: '启明医疗',
    address: '上海市徐汇区漕溪北路 88 号',
    latitude: 31.19251,
    longitude: 121.43853,
    peers: ['linxm'],
  },
  {
    from: 'zhengkx',
    template: '出差申请',
    start: [5, '08:00'],
    end: [6, '20:00'],
    minutes: 960,
    purpose: '签订年度合同',
    customerName: '远山物流',
    address: '杭州市西湖区文三路 478 号',
    latitude: 30.27744,
    longitude: 120.12407,
    peers: ['linxm', 'wujj'],
  },
]

const decisions = {
  passed: { status: 2, completionProgress: 100, voucher: '', timeoutTime: '' },
  rejected: { status: 3, rebutReason: '当天有部门会议，请改期' },
} as const

export function seedVisits(services: Services, companyId: string) {
  const { people, now } = services
  if (!people.hasSamplePeople(companyId)) return
  const approvals = approvalsOf(forSamples(services))
  const timeOf = ([days, time]: [number, string]) => {
    const date = new Date(now())
    date.setDate(date.getDate() + days)
    return `${formatDate(date, 'YYYY-MM-DD')} ${time}:00`
  }

  for (const { from, template, start, end, minutes, customerName, peers, decision, ...visit } of samples) {
    const sponsor = people.byUserName(from)
    const [startTime, endTime] = [start, end].map(timeOf)
    const trip = { stime: startTime, etime: endTime, duration: minutes, reason: visit.purpose }
    const { id: workflowTemplateId, workflowSubtype } = approvals.templates.records.find({
      companyId,
      where: { workflowTemplateName: template },
    })!
    const workflowId = approvals.create(
      sponsor,
      approvalForm.parse({
        workflowTemplateId,
        extendTitle: `拜访${customerName}`,
        outingRecordEditBo: trip,
        businessTripRecordEditBo: {
          ...trip,
          departureLocation: '上海',
          destinationLocation: '杭州',
          transportationMethod: 2,
        },
      }),
    )
    const [{ approver, workflowDetailId }] = approvals.get(sponsor, workflowId).details
    if (decision) approvals.decide(people.user(approver)!, { workflowDetailId, ...decisions[decision] })
    const { id: customerId } = customersOf(services).records.find({ companyId, where: { customerName } })!
    visitsOf(services).save(
      sponsor,
      visitForm.parse({
        ...visit,
        customerId,
        customerContactId: contactsOf(services).records.find({ where: { customerId } })!.id,
        startTime,
        endTime,
        addressType: workflowSubtype,
        peerPeopleIds: peers.map(name => people.byUserName(name).userId).join(),
        workflowId,
      }),
    )
  }
}
