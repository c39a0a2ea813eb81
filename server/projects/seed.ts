import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { formatDate } from '../../src/app/formatting/dates'
import { dictionaries } from '../dictionaries/dictionaries'
import { forSamples, type Services } from '../services'
import type { Project } from './project'
import { Projects } from './projects'
import { projectForm, reportForm } from './requests'

const day = 24 * 3600_000

interface Sample {
  from: string
  title: string
  type: string
  /** Days from today. */
  starts: number
  ends: number
  plan: string
  managers: string[]
  reviewers: string[]
  copies?: string[]
  steps: {
    by: string
    plan: string
    /** Days from today. Default: those of the project. */
    starts?: number
    ends?: number
    weights: number
    spending?: number
    income?: number
    /** Amount of money to reach. */
    target?: number
    /** Progress in percent, description, income and expenditure. */
    reports?: [schedule: number, detail: string, income?: number, expenditure?: number][]
  }[]
  /** Undefined while the review is in progress. */
  review?: 'passed' | 'rejected'
  /** Reason for the cancellation. */
  cancelled?: string
  /** Fields that can't be set in the app. */
  more?: Partial<Project>
}

const samples: Sample[] = [
  {
    from: 'linxm',
    title: '旧版消息中心下线',
    type: '专项目标',
    starts: -80,
    ends: -50,
    plan: '<p>旧版消息中心的用户已全部迁移，按步骤关闭服务。</p>',
    managers: ['linxm'],
    reviewers: ['zhoumy'],
    steps: [
      { by: 'sunrx', plan: '迁移历史数据', weights: 60, reports: [[100, '数据已核对', 0, 800]] },
      { by: 'wujj', plan: '验证迁移结果', weights: 40, reports: [[100, '抽查 500 条，无差异']] },
    ],
    review: 'passed',
    more: { status: 7, qualityScore: 5, speedScore: 4, score: 4.5 },
  },
  {
    from: 'huangyt',
    title: '春季客户沙龙',
    type: '季度目标',
    starts: -45,
    ends: -12,
    plan: '<p>邀请 30 家客户，展示 2.1 版的新功能。</p>',
    managers: ['huangyt'],
    reviewers: ['zhoumy'],
    copies: ['linxm'],
    steps: [
      {
        by: 'liusy',
        plan: '确定场地和嘉宾',
        weights: 50,
        spending: 12000,
        reports: [
          [50, '场地已预订', 0, 6000],
          [100, '嘉宾名单已确认', 0, 5200],
        ],
      },
      { by: 'zhengkx', plan: '邀请客户', weights: 50, reports: [[100, '到场 34 家']] },
    ],
    review: 'passed',
  },
  {
    from: 'zhengkx',
    title: '校园推广计划',
    type: '季度目标',
    starts: -20,
    ends: 40,
    plan: '<p>在三所高校举办宣讲会。</p>',
    managers: ['zhengkx'],
    reviewers: ['huangyt'],
    steps: [{ by: 'zhengkx', plan: '联系高校', weights: 100, spending: 9000 }],
    review: 'passed',
    cancelled: '预算转给客户沙龙',
  },
  {
    from: 'chenyn',
    title: '客户端改用新框架',
    type: '专项目标',
    starts: -15,
    ends: 75,
    plan: '<p>分三个月替换所有页面。</p>',
    managers: ['chenyn'],
    reviewers: ['linxm'],
    steps: [{ by: 'chenyn', plan: '评估工作量', weights: 100 }],
    review: 'rejected',
  },
  {
    from: 'zhoumy',
    title: '上半年渠道收入',
    type: '经营目标',
    starts: -30,
    ends: 60,
    plan: '<p>通过渠道伙伴实现 <strong>60 万元</strong>收入。</p>',
    managers: ['huangyt', 'linxm'],
    reviewers: ['gaoyh'],
    copies: ['mawj'],
    steps: [
      {
        by: 'liusy',
        plan: '签约华东渠道伙伴',
        weights: 60,
        income: 400_000,
        target: 400_000,
        reports: [[40, '已签约两家', 168_000, 12_500]],
      },
      {
        by: 'linxm',
        plan: '为渠道伙伴提供技术支持',
        weights: 40,
        spending: 30_000,
        income: 200_000,
        target: 200_000,
        reports: [[30, '完成首次培训', 45_000, 8_600]],
      },
    ],
    review: 'passed',
    more: {
      basicGoalType: 2,
      basicGoal: 600_000,
      guaranteedTarget: 500_000,
      sprintTarget: 750_000,
      goalStatement: '以到账金额为准',
    },
  },
  {
    from: 'huangyt',
    title: '官网改版',
    type: '专项目标',
    starts: -40,
    ends: -5,
    plan: '<p>新首页和案例页，手机上也要好看。</p>',
    managers: ['huangyt'],
    reviewers: ['linxm'],
    copies: ['zhoumy'],
    steps: [
      { by: 'zhaozx', plan: '制作页面', weights: 70, reports: [[80, '首页已完成，案例页在改', 0, 3200]] },
      { by: 'liusy', plan: '收集客户案例', weights: 30, reports: [[40, '已有四家同意', 0, 0]] },
    ],
    review: 'passed',
  },
  {
    from: 'mawj',
    title: '办公室搬迁',
    type: '专项目标',
    starts: -10,
    ends: 20,
    plan: '搬迁安排',
    managers: ['mawj'],
    reviewers: ['zhoumy'],
    copies: ['linxm', 'huangyt'],
    steps: [
      { by: 'hejs', plan: '联系搬家公司', weights: 50, reports: [[60, '已比较三家报价', 0, 500]] },
      { by: 'wujj', plan: '迁移网络设备', weights: 50, starts: 5 },
    ],
    review: 'passed',
    more: {
      ctype: 1,
      detailedPlan: JSON.stringify([
        {
          name: '搬迁安排',
          rows: [
            ['部门', '日期', '楼层'],
            ['研发中心', '周五下午', '12'],
            ['市场部', '周六上午', '11'],
            ['人事行政部', '周六下午', '11'],
          ],
        },
        {
          name: '物资',
          rows: [
            ['物资', '数量'],
            ['纸箱', '120'],
            ['标签', '300'],
          ],
        },
      ]),
    },
  },
  {
    from: 'linxm',
    title: '移动端 2.3 版',
    type: '月度目标',
    starts: -6,
    ends: 24,
    plan: '<p>本版重点：</p><ul><li>离线消息</li><li>会话搜索</li></ul>',
    managers: ['linxm'],
    reviewers: ['zhoumy'],
    copies: ['huangyt'],
    steps: [
      { by: 'chenyn', plan: '离线消息', weights: 50, ends: 14, reports: [[30, '完成消息队列', 0, 1200]] },
      { by: 'sunrx', plan: '会话搜索接口', weights: 30, ends: 10 },
      { by: 'linxm', plan: '验收并发布', weights: 20, starts: 15 },
    ],
    review: 'passed',
  },
  {
    from: 'gaoyh',
    title: '费用报销流程简化',
    type: '专项目标',
    starts: -3,
    ends: 30,
    plan: '<p>把报销步骤从六步减到三步。</p>',
    managers: ['gaoyh'],
    reviewers: ['linxm'],
    steps: [{ by: 'gaoyh', plan: '整理现有流程', weights: 100 }],
    more: { status: 2 },
  },
  {
    from: 'chenyn',
    title: '客户端性能优化',
    type: '月度目标',
    starts: 1,
    ends: 30,
    plan: '<p>启动时间降到 1 秒以内。</p>',
    managers: ['chenyn'],
    reviewers: ['linxm', 'zhoumy'],
    copies: ['wujj'],
    steps: [
      { by: 'chenyn', plan: '减少启动时的请求', weights: 60 },
      { by: 'zhaozx', plan: '压缩图片', weights: 40 },
    ],
  },
  {
    from: 'linxm',
    title: '接口文档整理',
    type: '周目标',
    starts: 0,
    ends: 7,
    plan: '<p>补齐缺少的接口说明。</p>',
    managers: ['linxm'],
    reviewers: ['zhoumy'],
    steps: [{ by: 'sunrx', plan: '列出缺少说明的接口', weights: 100 }],
  },
  {
    from: 'linxm',
    title: '测试设备采购',
    type: '',
    starts: 3,
    ends: 20,
    plan: '<p>待补充型号和数量。</p>',
    managers: ['linxm'],
    reviewers: ['gaoyh'],
    steps: [{ by: 'wujj', plan: '整理设备清单', weights: 100 }],
    more: { status: 0 },
  },
]

function proofOf({ filesFolder }: Services, title: string) {
  const stored = `${randomBytes(16).toString('hex')}.txt`
  writeFileSync(join(filesFolder, stored), `\uFEFF${title}：已完成，验收通过。\n`)
  return JSON.stringify([{ uid: 1, name: '验收记录.txt', url: `/files/${stored}`, type: 'txt' }])
}

export function seedProjects(services: Services, company: string) {
  const { people, now } = services
  if (!people.hasSamplePeople(company)) return
  let clock = now()
  const pastServices = forSamples(services, () => clock)
  const projects = new Projects(pastServices)
  const idOf = (userName: string) => people.byUserName(userName).userId
  const types = dictionaries.get('plan_type')!
  const today = new Date(now()).setHours(0, 0, 0, 0)
  const period = (starts: number, ends: number) => ({
    startTime: `${formatDate(today + starts * day, 'YYYY-MM-DD')} 00:00:00`,
    endTime: `${formatDate(today + ends * day, 'YYYY-MM-DD')} 23:59:59`,
  })

  for (const {
    from,
    title,
    type,
    starts,
    ends,
    plan,
    steps,
    review,
    cancelled,
    more,
    ...sample
  } of samples) {
    const origin = today + (starts - 2) * day + 10 * 3600_000
    const at = (days: number) => (clock = Math.min(origin + days * day, now()))
    at(0)
    const planUsers = [sample.managers, sample.reviewers, sample.copies ?? []].flatMap((names, index) =>
      names.map(name => ({ userType: index + 1, userId: idOf(name) })),
    )
    const form = projectForm.parse({
      ...period(starts, ends),
      title,
      targetType: types.find(({ dictLabel }) => dictLabel === type)?.dictValue,
      detailedPlan: plan,
      planUsers,
      planDetails: steps.map(step => ({
        ...period(step.starts ?? starts, step.ends ?? ends),
        assignStaff: idOf(step.by),
        detailedPlan: step.plan,
        advanceSpending: step.spending,
        advanceIncome: step.income,
        performanceTargets: step.target,
        unit: 2,
        frequency: 1,
        weights: step.weights,
      })),
    })
    const id = projects.save(people.byUserName(from), form)
    const decide = (userName: string, status: 2 | 3 | 5, describe: string) =>
      projects.decide(people.byUserName(userName), { targetPlanId: id, status, describe, round: 1 })

    at(1)
    if (review === 'rejected') decide(sample.reviewers[0], 3, '先完成性能优化')
    if (review === 'passed') for (const name of sample.reviewers) decide(name, 2, '同意')

    const stepIds = projects
      .get(people.byUserName(from), id)
      .targetPlanDetailInfoVos.map(step => step.targetPlanDetailId)
    for (const [index, { by, reports = [] }] of steps.entries())
      for (const [count, [schedule, detail, income, expenditure]] of reports.entries()) {
        // Spreads the reports over the elapsed time of the project.
        at(2 + ((Math.min(ends, 0) - starts) * (count + 1)) / (reports.length + 1) + index / 24)
        const bill = { income, expenditure, ...(expenditure && { workingHours: 8, peopleNumber: 2 }) }
        const planDetailBill = income || expenditure ? [bill] : []
        const fileUrl = schedule === 100 ? proofOf(services, steps[index].plan) : ''
        projects.report(
          people.byUserName(by),
          reportForm.parse({ targetPlanDetailId: stepIds[index], schedule, detail, fileUrl, planDetailBill }),
        )
      }
    if (cancelled) decide(from, 5, cancelled)
    const saved = projects.records.change(id, more ?? {})!
    projects.setStatus(saved, saved.status)
  }
}
