import { formatDate } from '../../src/app/formatting/dates'
import { forSamples, type Services } from '../services'
import type { WorkOrderForm } from './series'
import { WorkOrders } from './workOrders'

const hour = 3600_000
const day = 24 * hour

interface Sample {
  from: string
  to: string[]
  copies?: string[]
  title: string
  description?: string
  /** Days from today. */
  starts?: number
  ends?: number
  /** In per cent, by `userName`. */
  progress?: Record<string, number>
  scored?: boolean
  cancelled?: string
  more?: Partial<WorkOrderForm>
}

const daily: Partial<WorkOrderForm> = {
  isRepetition: 2,
  timeType: 1,
  repetitionStartTime: '09:00',
  repetitionEndTime: '18:00',
  skipDayOfWeek: [6, 7],
}
const weekly: Partial<WorkOrderForm> = {
  isRepetition: 2,
  timeType: 2,
  repetitionStartTime: '09:00',
  repetitionStartWeekday: 1,
  repetitionEndTime: '17:00',
  repetitionEndWeekday: 5,
}
const note: Partial<WorkOrderForm> = { type: 1, hasLimit: 2 }
const question: Partial<WorkOrderForm> = { type: 2, hasLimit: 2 }

const samples: Sample[] = [
  {
    from: 'linxm',
    to: ['zhaozx'],
    title: '清理 2.1 版本的旧图标',
    starts: -20,
    ends: -16,
    cancelled: 'zhaozx',
  },
  {
    from: 'linxm',
    to: ['chenyn', 'wujj'],
    title: '会话列表卡顿排查',
    description: '<p>旧手机上滑动会话列表时明显掉帧，<b>先找到原因</b>，再给出修改方案。</p>',
    starts: -12,
    ends: -7,
    progress: { chenyn: 100, wujj: 100 },
    scored: true,
  },
  {
    from: 'zhoumy',
    to: ['linxm', 'huangyt', 'mawj'],
    copies: ['gaoyh'],
    title: '提交下季度部门预算',
    description: '<p>按财务发的模板填写，超过上季度 10% 的项目请写明理由。</p>',
    starts: -9,
    ends: -2,
    progress: { huangyt: 100, linxm: 60 },
  },
  {
    from: 'linxm',
    to: ['sunrx'],
    title: '消息接口压测报告',
    description: '<p>覆盖 1 万人同时在线的场景。</p>',
    starts: -6,
    ends: 2,
    progress: { sunrx: 100 },
    more: { isNeedVoucher: 1 },
  },
  {
    from: 'chenyn',
    to: ['zhaozx'],
    copies: ['linxm'],
    title: '重画会话置顶图标',
    starts: -5,
    ends: -1,
    progress: { zhaozx: 30 },
  },
  {
    from: 'huangyt',
    to: ['chenyn', 'liusy'],
    title: '启明医疗演示的测试账号和数据',
    description: '<p>需要三个账号：管理员、医生、护士。演示当天由小满带队，请提前一天准备好。</p>',
    starts: -3,
    ends: 3,
    progress: { chenyn: 40 },
  },
  {
    from: 'linxm',
    to: ['chenyn', 'zhaozx', 'wujj'],
    title: '每日构建检查',
    starts: -4,
    ends: 60,
    more: daily,
  },
  {
    from: 'mawj',
    to: ['linxm', 'huangyt'],
    copies: ['zhoumy'],
    title: '每周人员情况汇总',
    description: '<p>请假、外出和加班各一行即可。</p>',
    starts: -8,
    ends: 90,
    more: weekly,
  },
  {
    from: 'mawj',
    to: ['chenyn', 'zhaozx', 'sunrx', 'wujj'],
    copies: ['linxm'],
    title: '补交上周的漏打卡说明',
    starts: -1,
    ends: 4,
  },
  { from: 'zhoumy', to: ['linxm'], title: '整理研发流程说明', starts: -1, more: { hasLimit: 2 } },
  { from: 'linxm', to: ['linxm'], title: '周三下午启明医疗演示，带转接头', starts: -3, more: note },
  { from: 'chenyn', to: ['chenyn'], title: '录音取消的动画可以参考相册的手势', starts: -2, more: note },
  {
    from: 'linxm',
    to: ['chenyn', 'zhaozx'],
    title: '群聊里 @所有人 要不要限制次数？',
    starts: -1,
    more: question,
  },
  { from: 'xuhc', to: ['songjn', 'tangym'], title: '确认华东仓的到货时间', starts: -1, ends: 2 },
]

export function seedWorkOrders(services: Services) {
  const { people } = services
  if (!people.hasSamplePeople(people.byUserName('linxm').companyId)) return
  let clock = services.now()
  const sampleServices = forSamples(services, () => clock)
  const orders = new WorkOrders(sampleServices)
  const idOf = (userName: string) => people.byUserName(userName).userId
  const today = new Date(clock).setHours(0, 0, 0, 0)
  const timeOf = (days: number | undefined, time: string) =>
    days === undefined ? '' : `${formatDate(today + days * day, 'YYYY-MM-DD')} ${time}`

  for (const { from, to, copies = [], title, description, progress = {}, more, ...sample } of samples) {
    const [me, begin] = [idOf(from), today + (sample.starts ?? 0) * day + 9 * hour]
    clock = Math.min(begin, services.now())
    const id = orders.series.create(me, {
      type: 3,
      title,
      description: description ?? '',
      attachment: '',
      cooperativeFile: '',
      isNeedVoucher: 1,
      principal: to.map(idOf),
      carbon: copies.map(idOf),
      hasLimit: 1,
      startTime: more?.hasLimit === 2 ? '' : timeOf(sample.starts, '09:00:00'),
      endTime: timeOf(sample.ends, '18:00:00'),
      isRepetition: 1,
      timeType: 1,
      repetitionStartTime: '',
      repetitionEndTime: '',
      skipDayOfWeek: [],
      repetitionStartWeekday: '',
      repetitionEndWeekday: '',
      repetitionStartDate: '',
      repetitionEndDate: '',
      ...more,
    })
    const partsOf = () => orders.occurrences.listOfOrder(id).at(-1)!.parts
    for (const [userName, schedule] of Object.entries(progress)) {
      clock = Math.min(begin + day, services.now())
      const part = partsOf().find(({ principal }) => principal === idOf(userName))!
      const report = { schedule, remark: schedule < 100 ? '正在处理' : '已完成，请复核', voucher: '' }
      orders.report(part.principal, part.id, report)
      if (sample.scored)
        orders.score(me, part.id, {
          qualityScore: 5,
          responseSpeed: 4,
          resourceful: 5,
        })
    }
    if (sample.cancelled) orders.cancel(me, partsOf()[0].id)
  }

  clock = services.now()
  // Runs the jobs of the past days, for new occurrences and overdue ones.
  sampleServices.jobQueue.run(Infinity)
}
