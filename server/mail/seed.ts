import { forSamples, type Services } from '../services'
import { Mails } from './mails'
import { accountForm, mailForm } from './requests'

const hour = 3600_000

interface Sample {
  from: string
  to: string[]
  copies?: string[]
  /** Hours ago. */
  ago: number
  subject: string
  text: string[]
  isDraft?: boolean
  /** `userName`s of recipients who have read the mail. */
  read?: string[]
}

/** 何嘉树 and 高远航 have no mail account. */
const owners = ['zhoumy', 'linxm', 'chenyn', 'zhaozx', 'sunrx', 'wujj', 'huangyt', 'liusy', 'zhengkx', 'mawj']
const addressOf = (userName: string) => `${userName}@chenguang.example`

const samples: Sample[] = [
  {
    from: 'mawj',
    to: ['linxm', 'huangyt'],
    ago: 150,
    subject: '年度体检安排',
    text: ['各位好：', '年度体检定在下周三至周五，请通知组员提前一天预约时段，并空腹前往。', '马文静'],
    read: ['linxm'],
  },
  {
    from: 'linxm',
    to: ['mawj'],
    ago: 146,
    subject: '回复-年度体检安排',
    text: ['收到，研发中心共 6 人，周四上午一起去。'],
    read: ['mawj'],
  },
  {
    from: 'huangyt',
    to: ['linxm'],
    copies: ['zhoumy'],
    ago: 50,
    subject: '客户沙龙需要一位技术讲师',
    text: ['小满，您好：', '沙龙需要一场 20 分钟的产品演示，能否安排一位客户端的同事？', '黄雅婷'],
  },
  {
    from: 'linxm',
    to: ['partner@qiming.example'],
    ago: 30,
    subject: '接口文档确认',
    text: ['您好，附上接口的约定，请确认字段是否齐全。'],
  },
  {
    from: 'zhoumy',
    to: ['linxm', 'huangyt', 'mawj'],
    ago: 20,
    subject: '季度经营会材料',
    text: ['请各部门在周五下班前提交季度经营会的材料，每个部门不超过 5 页。', '周明远'],
  },
  {
    from: 'linxm',
    to: ['zhoumy'],
    ago: 3,
    subject: '研发中心季度小结',
    text: ['周总，您好：', '本季度完成了两个版本的发布，详情如下：'],
    isDraft: true,
  },
]

export function seedMails(services: Services, companyId: string) {
  const { people, now } = services
  if (!people.hasSamplePeople(companyId)) return
  let clock = now()
  const sampleServices = forSamples(services, () => clock)
  const mails = new Mails(sampleServices)
  const accountIds = new Map(
    owners.map(name => {
      const account = { emailType: 'MORVANTA', emailAddress: addressOf(name), emailAuthcode: '-' }
      return [name, mails.accounts.save(people.byUserName(name), accountForm.parse(account))]
    }),
  )
  const addresses = (names: string[] = []) =>
    names.map(name => (name.includes('@') ? name : addressOf(name))).join()

  for (const { from, to, copies, ago, subject, text, isDraft, read = [] } of samples) {
    clock = now() - ago * hour
    mails.save(
      people.byUserName(from),
      mailForm.parse({
        receiveAddr: addresses(to),
        carbonAddr: addresses(copies),
        subject,
        content: text.map(line => `<p>${line}</p>`).join(''),
        boxType: isDraft ? 0 : 1,
        emailUserId: accountIds.get(from),
      }),
    )
    sampleServices.jobQueue.run(Infinity)
    for (const name of read) {
      const [newest] = mails.list(people.byUserName(name), { boxType: 2 }).list
      mails.markRead(people.byUserName(name), newest.id)
    }
  }
}
