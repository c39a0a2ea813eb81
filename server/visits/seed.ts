import { formatDate } from '../../src/app/dates'
import { approvalsOf } from '../approvals/approvals'
import { newApproval } from '../approvals/requests'
import { forSamples, type Services } from '../services'
import { visitRecords, type Visit } from './visits'

interface Sample extends Pick<
  Visit,
  'customerName' | 'personnelName' | 'address' | 'latitude' | 'longitude'
> {
  from: string
  template: '外出申请' | '出差申请'
  /** Days from today, and the time of day. */
  start: [days: number, time: string]
  end: [days: number, time: string]
  minutes: number
  reason: string
  peers: string[]
}

const samples: Sample[] = [
  {
    from: 'liusy',
    template: '外出申请',
    start: [2, '14:00'],
    end: [2, '17:00'],
    minutes: 180,
    reason: '演示 2.2 版',
    customerName: '启明医疗',
    personnelName: '陆思齐',
    address: '上海市徐汇区漕溪北路 88 号',
    latitude: '31.192510',
    longitude: '121.438530',
    peers: ['linxm'],
  },
  {
    from: 'zhengkx',
    template: '出差申请',
    start: [5, '08:00'],
    end: [6, '20:00'],
    minutes: 960,
    reason: '签订年度合同',
    customerName: '远山物流',
    personnelName: '孟庆云',
    address: '杭州市西湖区文三路 478 号',
    latitude: '30.277440',
    longitude: '120.124070',
    peers: ['linxm', 'wujj'],
  },
]

/** An outing and a business trip to customers, each with invitations in the chat. */
export function seedVisits(services: Services, company: string) {
  const { people, now, chat } = services
  if (!people.isSample(company)) return
  const approvals = approvalsOf(forSamples(services))
  const momentOf = ([days, time]: [number, string]) => {
    const date = new Date(now())
    date.setDate(date.getDate() + days)
    return `${formatDate(date, 'YYYY-MM-DD')} ${time}:00`
  }

  for (const {
    from,
    template: workflowTemplateName,
    start,
    end,
    minutes,
    reason,
    peers,
    ...place
  } of samples) {
    const sponsor = people.called(from)
    const [startTime, endTime] = [start, end].map(momentOf)
    const way = { stime: startTime, etime: endTime, duration: minutes, reason }
    const template = approvals.templates.records.find({ company, where: { workflowTemplateName } })!
    const workflowId = approvals.create(
      sponsor,
      newApproval.parse({
        workflowTemplateId: template.id,
        extendTitle: `拜访${place.customerName}`,
        outingRecordEditBo: way,
        businessTripRecordEditBo: {
          ...way,
          departureLocation: '上海',
          destinationLocation: '杭州',
          transportationMethod: 2,
        },
      }),
    )
    const invited = peers.map(name => people.called(name))
    const visit = visitRecords(services).insert(
      {
        ...place,
        startTime,
        endTime,
        workflowId,
        peers: invited.map(({ userId }) => ({ peerPeopleId: userId })),
      },
      { company, owner: sponsor.userId, at: now() },
    )
    for (const { userId, userCode } of invited) {
      const data = JSON.stringify({
        ...place,
        startTime,
        endTime,
        createBy: sponsor.nickName,
        createId: sponsor.userId,
        peerPeopleId: userId,
        visitingRecordId: visit.id,
        workflowId,
        confirmStatus: null,
      })
      chat.notify({ to: userCode, from: sponsor.userCode, description: 'customVisit', data })
    }
  }
}
