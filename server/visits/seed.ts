import { formatDate } from '../../src/app/dates'
import { approvalsOf } from '../approvals/approvals'
import { newApproval } from '../approvals/requests'
import { contactsOf } from '../crm/contacts'
import { customersOf } from '../crm/customers'
import { forSamples, type Services } from '../services'
import { visitForm } from './requests'
import { visitsOf, type Visit } from './visits'

interface Sample extends Pick<Visit, 'purpose' | 'address' | 'latitude' | 'longitude'> {
  customerName: string
  from: string
  template: '外出申请' | '出差申请'
  /** Days from today, and the time of day. */
  start: [days: number, time: string]
  end: [days: number, time: string]
  minutes: number
  peers: string[]
}

const samples: Sample[] = [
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

/** An outing and a business trip to customers, each with invitations in the chat. */
export function seedVisits(services: Services, company: string) {
  const { people, now } = services
  if (!people.isSample(company)) return
  const approvals = approvalsOf(forSamples(services))
  const momentOf = ([days, time]: [number, string]) => {
    const date = new Date(now())
    date.setDate(date.getDate() + days)
    return `${formatDate(date, 'YYYY-MM-DD')} ${time}:00`
  }

  for (const { from, template, start, end, minutes, customerName, peers, ...visit } of samples) {
    const sponsor = people.called(from)
    const [startTime, endTime] = [start, end].map(momentOf)
    const way = { stime: startTime, etime: endTime, duration: minutes, reason: visit.purpose }
    const { id: workflowTemplateId, workflowSubtype } = approvals.templates.records.find({
      company,
      where: { workflowTemplateName: template },
    })!
    const workflowId = approvals.create(
      sponsor,
      newApproval.parse({
        workflowTemplateId,
        extendTitle: `拜访${customerName}`,
        outingRecordEditBo: way,
        businessTripRecordEditBo: {
          ...way,
          departureLocation: '上海',
          destinationLocation: '杭州',
          transportationMethod: 2,
        },
      }),
    )
    const { id: customerId } = customersOf(services).records.find({ company, where: { customerName } })!
    visitsOf(services).save(
      sponsor,
      visitForm.parse({
        ...visit,
        customerId,
        customerContactId: contactsOf(services).records.find({ where: { customerId } })!.id,
        startTime,
        endTime,
        addressType: workflowSubtype,
        peerPeopleIds: peers.map(name => people.called(name).userId).join(),
        workflowId,
      }),
    )
  }
}
