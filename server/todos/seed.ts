import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { formatDate } from '../../src/app/formatting/dates'
import { commentsOf } from '../comments'
import { dictionaries } from '../dictionaries/dictionaries'
import { forSamples, type Services } from '../services'
import { Todos } from './todos'

const day = 24 * 3600_000

/** Returns to-dos with a clock that can be set to the past. Nobody is notified. */
export function openPastTodos(services: Services) {
  let clock = services.now()
  const pastServices = forSamples(services, () => clock)
  // Jobs in the queue would be run by the server itself, which notifies people.
  pastServices.jobQueue.enqueueAll = () => {}
  return {
    tasks: new Todos(pastServices),
    at: (time: number) => void (clock = Math.min(time, services.now())),
    /** Returns to the present, and marks overdue to-dos. */
    finish() {
      clock = services.now()
      pastServices.jobQueue.run(Infinity)
    },
  }
}

interface Sample {
  from: string
  to: string[]
  content: string
  description?: string
  tag?: string
  /** Days from today. Undefined for quick notes, which have no dates. */
  days?: [start: number, end: number]
  /** In percent, by user name. */
  progress?: Record<string, number>
  isReviewed?: boolean
  cancelled?: string[]
  file?: [name: string, text: string]
  comment?: [userName: string, content: string]
}

const samples: Sample[] = [
  {
    from: 'linxm',
    to: ['sunrx'],
    content: '整理去年的服务器账单',
    tag: '行政事务',
    days: [-14, -8],
    cancelled: ['sunrx'],
  },
  {
    from: 'linxm',
    to: ['chenyn', 'zhaozx'],
    content: '更新应用商店的截图和介绍',
    description: '六张截图，深色和浅色各三张',
    tag: '项目任务',
    days: [-12, -5],
    progress: { chenyn: 100, zhaozx: 100 },
    isReviewed: true,
  },
  {
    from: 'linxm',
    to: ['wujj', 'sunrx'],
    content: '补齐登录流程的回归用例',
    tag: '项目任务',
    days: [-9, -2],
    progress: { wujj: 70 },
  },
  {
    from: 'zhoumy',
    to: ['linxm', 'huangyt', 'mawj', 'gaoyh'],
    content: '填写部门应急联系人',
    description: '每个部门至少两位，手机要能随时接通',
    tag: '行政事务',
    days: [-6, -1],
    progress: { mawj: 100, huangyt: 100 },
  },
  {
    from: 'linxm',
    to: ['chenyn', 'wujj', 'zhaozx'],
    content: '准备周五的版本演示',
    description: '每人演示自己负责的部分，五分钟以内',
    tag: '会议安排',
    days: [-3, 3],
    progress: { chenyn: 100, wujj: 50 },
    file: [
      '演示顺序.txt',
      '1. 会话列表（一诺）\n2. 登录和验证码（俊杰）\n3. 云盘（子轩）\n每人五分钟，最后留十分钟提问。\n',
    ],
    comment: ['chenyn', '演示账号已经建好，密码在群公告里。'],
  },
  {
    from: 'huangyt',
    to: ['linxm'],
    content: '确认启明医疗演示的技术问题清单',
    tag: '客户跟进',
    days: [-2, 4],
    progress: { linxm: 40 },
  },
  {
    from: 'mawj',
    to: ['linxm', 'huangyt'],
    content: '提交下月的招聘需求',
    description: '写明岗位、人数和到岗时间',
    tag: '日常工作',
    days: [0, 6],
  },
  {
    from: 'linxm',
    to: ['lusq'],
    content: '发来启明医疗的采购合同模板',
    tag: '客户跟进',
    days: [-1, 5],
  },
  { from: 'linxm', to: ['chenyn'], content: '置顶消息超过十条时，图标旁显示数字' },
  {
    from: 'chenyn',
    to: ['linxm', 'zhaozx'],
    content: '旧手机打开会话要两秒，可能是头像没有缓存',
    file: ['测量记录.txt', '机型一：2.1 秒\n机型二：1.8 秒\n关闭头像后：0.6 秒\n'],
  },
]

export function seedTodos(services: Services, companyId: string) {
  const { people, now, filesFolder } = services
  if (!people.hasSamplePeople(companyId)) return
  const { tasks, at, finish } = openPastTodos(services)
  const comments = commentsOf(services)
  const today = new Date(now()).setHours(0, 0, 0, 0)
  const idOf = (userName: string) => people.byUserName(userName).userId

  function store([name, text]: [string, string]) {
    const url = `/files/${randomBytes(16).toString('hex')}.txt`
    writeFileSync(join(filesFolder, url.slice('/files/'.length)), `\uFEFF${text}`)
    return JSON.stringify([{ uid: 0, name, url, type: 'txt' }])
  }

  for (const { from, to, content, days, progress = {}, cancelled = [], ...sample } of samples) {
    const sender = people.byUserName(from)
    const start = today + (days?.[0] ?? -1) * day + 9 * 3600_000
    at(start)
    const tag = dictionaries.get('job_tag')!.find(({ dictLabel }) => dictLabel === sample.tag)
    const { jobs } = tasks.insert(companyId, {
      type: days ? 1 : 2,
      contentType: 1,
      content,
      description: sample.description ?? '',
      tag: String(tag?.dictCode ?? ''),
      document: sample.file ? store(sample.file) : '',
      demandStartTime: days ? formatDate(start) : '',
      demandEndTime: days ? formatDate(today + days[1] * day + 18 * 3600_000) : '',
      sender: sender.userId,
      recievers: to.map(idOf),
      voucher: '',
    })
    const jobOf = (userName: string) => jobs[to.indexOf(userName)].id
    at(start + day)
    for (const [userName, schedule] of Object.entries(progress)) {
      tasks.report(people.byUserName(userName), jobOf(userName), { status: 2, schedule, voucher: '' })
      if (sample.isReviewed)
        tasks.review(sender, [jobOf(userName)], {
          score: 4,
          qualityScore: 5,
          speedScore: 4,
          accomplishExplain: '效果很好，谢谢！',
        })
    }
    tasks.cancel(sender, cancelled.map(jobOf))
    if (!sample.comment) continue
    const [userName, said] = sample.comment
    comments.records.insert(
      { businessId: jobOf(userName), threadId: '', content: said, voucher: [] },
      { companyId, ownerId: idOf(userName), createdAt: Math.min(start + day, now()) },
    )
  }
  finish()
}
