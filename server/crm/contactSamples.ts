import { formatDate } from '../../src/app/formatting/dates'
import type { Services } from '../services'
import { contactsOf } from './contacts'
import { customersOf } from './customers'
import { followUpsOf } from './followUps'

/** By customer: name, sex, phone number and job title of a contact, and texts of follow-ups. */
const samples: Record<string, [string, 1 | 2, string, string, string[]]> = {
  启明医疗: [
    '陆思齐',
    1,
    '13800010011',
    '信息科主任',
    ['介绍了 2.2 版，约好下周演示', '发去三份方案，等科室意见'],
  ],
  远山物流: ['孟庆云', 1, '13800010012', '采购总监', ['确认年度合同的付款方式']],
  云帆教育: ['沈若兰', 2, '13800010013', '教务主管', ['想先在两个校区试用']],
  北辰制造: ['韩立群', 1, '13800010014', '设备部经理', ['电话回访，设备运行正常', '询问了备件的交货时间']],
  绿野酒店: ['唐静怡', 2, '13800010015', '总经理助理', []],
  江南建工: ['魏建国', 1, '13800010016', '项目经理', []],
}

export function seedContacts(services: Services, companyId: string) {
  if (!services.people.hasSamplePeople(companyId)) return
  const now = services.now()
  for (const [customerName, [personnelName, sex, phoneNumber, position, talks]] of Object.entries(samples)) {
    const customer = customersOf(services).records.find({ companyId, where: { customerName } })
    if (!customer) continue
    const from = { companyId, ownerId: customer.follower || customer.createId }
    const contact = contactsOf(services).records.insert(
      {
        customerId: customer.id,
        personnelName,
        phoneNumber,
        email: '',
        sex,
        hometown: '',
        weChat: '',
        age: '',
        position,
        isResign: 1,
        businessCard: '',
        photo: '',
        workingExperience: '',
        hobby: '',
        taboo: '',
        commonProblem: '',
        docking: '',
        precautions: '',
        directions: '',
        personType: 1,
      },
      { ...from, createdAt: now },
    )
    for (const [index, followContent] of talks.entries()) {
      const createdAt = now - (talks.length - index) * 2 * 86_400_000
      followUpsOf(services).records.insert(
        {
          customerId: customer.id,
          customerContactPerson: contact.id,
          followType: 1,
          followPersonId: from.ownerId,
          flowTime: formatDate(createdAt, 'YYYY-MM-DD'),
          followContent,
        },
        { ...from, createdAt },
      )
    }
  }
}
