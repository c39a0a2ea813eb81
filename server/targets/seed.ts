import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { forSamples, type Services } from '../services'
import { changedTargetForm, newTargetForm, progressForm, type TargetFields } from './requests'
import { Targets } from './targets'

const [rmb, percent, pieces] = [1, 5, 6] as const

interface Sample extends Partial<TargetFields> {
  title: string
  head: string
  /** `targetAmount`, `sprintAmount` and `dareAmount`. */
  amounts: [number, number, number]
  unit: typeof rmb | typeof percent | typeof pieces
  /** Progress reports, oldest first. They wait for a check unless `passed`. */
  reports?: { amount: number; ratio?: number; day: number; remark: string; passed?: true }[]
  parts?: Sample[]
}

interface Tree extends Sample {
  from: string
  /** Days from today. */
  start: number
  end: number
  cancelled?: true
}

const trees: Tree[] = [
  {
    title: '春季销售额',
    from: 'zhoumy',
    head: 'huangyt',
    start: -40,
    end: 50,
    unit: rmb,
    amounts: [1_200_000, 1_500_000, 1_800_000],
    targetAmountNote: '已签合同的金额',
    content: '<p>老客户续约优先，新客户以医疗和物流为主。</p>',
    parts: [
      {
        title: '大客户续约',
        content: '<p>合同到期前一个月约见。</p>',
        head: 'liusy',
        unit: rmb,
        amounts: [720_000, 900_000, 1_080_000],
        amountProportion: 60,
        reports: [
          { amount: 380_000, day: -20, remark: '启明医疗续约两年', passed: true },
          { amount: 120_000, day: -1, remark: '远山物流增购 40 个账号' },
        ],
      },
      {
        title: '中小客户',
        content: '<p>电话跟进，满两次无回应的先放下。</p>',
        head: 'zhengkx',
        unit: rmb,
        amounts: [480_000, 600_000, 720_000],
        amountProportion: 40,
        reports: [{ amount: 265_000, day: -6, remark: '七份合同', passed: true }],
      },
      { title: '新客户拜访', head: 'liusy', unit: pieces, amounts: [30, 40, 50], amountProportion: 10 },
    ],
  },
  {
    title: '2.2 版上线',
    from: 'zhoumy',
    head: 'linxm',
    start: -25,
    end: 20,
    unit: percent,
    amounts: [90, 100, 110],
    targetAmountNote: '必须上线的功能',
    dareAmountNote: '连同客户提的小改进',
    content: '<p>功能清单见工单。<b>上线前一周</b>停止加新功能。</p>',
    parts: [
      {
        title: '客户端功能',
        content: '<p><b>聊天</b>和云盘先做，目标页最后。</p>',
        head: 'chenyn',
        unit: pieces,
        amounts: [20, 24, 28],
        amountProportion: 60,
        reports: [{ amount: 12, ratio: 36, day: -5, remark: '聊天和云盘已完成', passed: true }],
        parts: [
          {
            title: '聊天页改版',
            content: '<p>输入框、表情、长按菜单、引用。</p>',
            head: 'zhaozx',
            unit: pieces,
            amounts: [6, 8, 10],
            amountProportion: 30,
            reports: [{ amount: 3, day: -1, remark: '输入框、表情、长按菜单' }],
          },
        ],
      },
      {
        title: '服务端接口',
        content: '<p>先给客户端联调，再补压力测试。</p>',
        head: 'sunrx',
        unit: percent,
        amounts: [36, 40, 44],
        amountProportion: 40,
        reports: [
          { amount: 18, day: -9, remark: '聊天接口已联调', passed: true },
          { amount: 8, day: 0, remark: '云盘接口待联调' },
        ],
      },
    ],
  },
  {
    title: '新人培训',
    from: 'linxm',
    head: 'mawj',
    start: 6,
    end: 36,
    unit: pieces,
    amounts: [4, 6, 8],
    content: '<p>每场一小时，录下来放进智库。</p>',
  },
  {
    title: '清理历史缺陷',
    from: 'linxm',
    head: 'wujj',
    start: -60,
    end: -15,
    unit: pieces,
    amounts: [80, 100, 120],
    content: '<p>只算优先级高的。</p>',
    reports: [{ amount: 64, day: -16, remark: '其余的转到 2.3 版', passed: true }],
  },
  {
    title: '客户演示',
    from: 'linxm',
    head: 'liusy',
    start: -30,
    end: 10,
    unit: pieces,
    amounts: [8, 10, 15],
    content: '<p>现场或线上都算。</p>',
    reports: [{ amount: 11, day: -3, remark: '三场在客户现场', passed: true }],
  },
  {
    title: '线下沙龙',
    from: 'huangyt',
    head: 'linxm',
    start: 10,
    end: 40,
    unit: pieces,
    amounts: [2, 3, 4],
    content: '<p>场地没有订到，改在夏天办。</p>',
    cancelled: true,
  },
]

export function seedTargets(services: Services, company: string) {
  const { people, now } = services
  if (!people.hasSamplePeople(company)) return
  const dayOf = (days: number) => {
    const date = new Date(now())
    date.setDate(date.getDate() + days)
    return formatDate(date, 'YYYY-MM-DD')
  }
  let clock = now()
  const pastServices = forSamples(services, () => clock)
  const targets = new Targets(pastServices)
  const setClock = (days: number) =>
    (clock = Math.min(new Date(`${dayOf(days)}T16:40`).getTime(), services.now()))

  for (const { from, start, end, cancelled, ...root } of trees) {
    const formOf = ({ head, amounts, unit, ...sample }: Sample) => ({
      amountProportion: 100,
      content: root.content,
      ...sample,
      startTime: `${dayOf(start)} 00:00:00`,
      endTime: `${dayOf(end)} 23:59:59`,
      createSubtarget: sample.parts ? 1 : 0,
      isNeedCheck: 2,
      amountUnit: unit,
      headUserId: people.byUserName(head).userId,
      targetAmount: amounts[0],
      sprintAmount: amounts[1],
      dareAmount: amounts[2],
    })

    /** Adds subtargets and progress to a saved target. `by` has to be allowed to change it. */
    function addPartsAndProgress(id: string, { parts = [], reports = [], head }: Sample, by: SessionUser) {
      const loaded = targets.get(by, id)
      if (parts.length)
        targets.change(by, changedTargetForm.parse({ ...loaded, subTargetPlans: parts.map(formOf), loaded }))
      const { subTargetPlans = [] } = targets.get(by, id)
      for (const [index, part] of parts.entries())
        addPartsAndProgress(subTargetPlans[index].targetPlanId, part, people.byUserName(part.head))

      const reporter = people.byUserName(head)
      for (const { day, amount, ratio, remark, passed } of reports) {
        setClock(day)
        const report = { targetPlanId: id, doneTargetAmout: amount, doneRatioTargetAmount: ratio, remark }
        const recordId = targets.report(reporter, progressForm.parse(report))
        const { checkUserId } = targets.listProgress(reporter, { targetPlanId: id }).list[0]
        if (passed) targets.check(people.user(checkUserId)!, recordId, 2)
      }
    }

    setClock(Math.min(start, -2))
    const creator = people.byUserName(from)
    const id = targets.add(creator, newTargetForm.parse(formOf(root)))
    addPartsAndProgress(id, root, creator)
    if (cancelled) targets.cancel(creator, id)
  }
  clock = now()
  pastServices.jobQueue.run(Infinity)
}
