import { dictionaries } from '../dictionaries/dictionaries'
import { regions } from '../dictionaries/regions'
import type { Services } from '../services'
import { auditorRecords, withDecisions, type AuditKind, type Audited } from './audits'
import { customersOf } from './customers'

/** Job titles whose holders are auditors in the sample company. */
const auditors: Record<AuditKind, string[]> = {
  customer: ['市场经理'],
  quotation: ['市场经理'],
  contract: ['市场经理', '财务主管'],
  order: ['财务主管'],
}

type Outcome = 'none' | 'waiting' | 'passed' | 'rejected'

/** Name, type, industry, size, progress, stars, city, address, salesperson, and the outcome of the audit. */
const samples: [
  string,
  string,
  string,
  number,
  number,
  number,
  string,
  string,
  string | undefined,
  Outcome,
][] = [
  ['启明医疗', '101', '卫生和社会工作', 4, 4, 4, '上海市', '徐汇区漕溪北路 88 号', 'liusy', 'passed'],
  ['远山物流', '101', '交通运输和仓储', 5, 5, 5, '杭州市', '西湖区文三路 478 号', 'zhengkx', 'passed'],
  ['云帆教育', '103', '教育', 3, 3, 3, '南京市', '鼓楼区中山北路 200 号', 'liusy', 'passed'],
  ['北辰制造', '101', '制造业', 5, 6, 5, '苏州市', '工业园区星湖街 328 号', 'linxm', 'none'],
  ['绿野酒店', '101', '住宿和餐饮业', 3, 2, 2, '杭州市', '上城区延安路 155 号', 'linxm', 'passed'],
  ['江南建工', '101', '建筑业', 5, 4, 4, '南京市', '建邺区江东中路 108 号', 'zhengkx', 'waiting'],
  ['星海传媒', '101', '文化体育和娱乐', 2, 2, 3, '上海市', '静安区南京西路 1266 号', 'liusy', 'rejected'],
  ['恒信代理', '201', '批发和零售业', 2, 6, 3, '宁波市', '鄞州区天童北路 933 号', 'zhengkx', 'none'],
  ['东港贸易', '202', '批发和零售业', 3, 1, 2, '宁波市', '北仑区明州路 301 号', undefined, 'passed'],
  ['白鹭生态农业', '101', '农林牧渔业', 2, 1, 1, '厦门市', '集美区杏林湾路 492 号', undefined, 'passed'],
]

const regionOf = (name: string) =>
  regions.flatMap(region => [...(region.child ?? []), region]).find(region => region.name.startsWith(name))!

export function seedCustomers(services: Services, companyId: string) {
  const { people, now } = services
  if (!people.hasSamplePeople(companyId)) return
  const table = auditorRecords(services)
  for (const [kind, posts] of Object.entries(auditors))
    table.insert({ kind: kind as AuditKind, auditors: posts, copies: ['总经理', '研发总监'] }, { companyId })

  const { records, audits } = customersOf(services)
  const none: Audited = { audit: { rule: 'all', round: 1, entries: [], copies: [] }, auditStatus: 0 }
  const industries = dictionaries.get('industry')!
  for (const [index, sample] of samples.entries()) {
    const [customerName, type, industry, scale, progress, stars, city, address, follower, outcome] = sample
    const newAudit = outcome === 'none' ? none : audits.startAudit(companyId)
    const decidedAudit =
      outcome === 'passed' || outcome === 'rejected'
        ? withDecisions(newAudit, outcome, '缺少营业执照')
        : newAudit
    const { srId, lat, lng } = regionOf(city)
    const ownerId = people.byUserName(follower ?? 'huangyt').userId
    records.insert(
      {
        customerName,
        customerNumber: `KH${String(1001 + index)}`,
        customerTypeId: type,
        sourceId: (index % 7) + 1,
        industry: String(industries.find(({ dictLabel }) => dictLabel === industry)!.dictCode),
        scale,
        progress,
        starLevel: stars,
        settlementMethod: 2,
        remark: '',
        region: srId,
        address: `${city}${address}`,
        latitude: lat,
        longitude: lng,
        businessLicense: '',
        website: '',
        registeredCapital: '5000000',
        paidInFunds: '',
        storeLink: '',
        procurementIntention: 2,
        dayTurnover: '',
        facsimile: '',
        mainProducts: '',
        follower: follower ? ownerId : '',
        ...decidedAudit,
      },
      { companyId, ownerId, createdAt: now() - (samples.length - index) * 3 * 86_400_000 },
    )
  }
}
