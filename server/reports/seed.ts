import { formatDate } from '../../src/app/formatting/dates'
import { commentsOf } from '../comments'
import { forSamples, type Services } from '../services'
import { questionFormsOf, type Form } from './questionForms'
import { reportsOf } from './reports'
import { reportForm } from './requests'
import { dictionaries } from '../dictionaries/dictionaries'

const forms: Form[] = [
  {
    title: '研发日报数据',
    posts: ['研发总监', '客户端工程师', '服务端工程师', '测试工程师', '技术顾问'],
    questions: [
      {
        questionTitle: '进度',
        questionType: 1,
        isRequired: true,
        options: ['提前', '正常', '有风险', '已延期'],
      },
      {
        questionTitle: '工作内容',
        questionType: 2,
        isRequired: true,
        options: ['开发', '评审', '测试', '修复问题'],
      },
      { questionTitle: '完成任务数', questionType: 3, isRequired: true },
      { questionTitle: '需要的支持', questionType: 4 },
      { questionTitle: '预计上线', questionType: 5 },
    ],
  },
  {
    title: '版本质量',
    posts: ['研发总监', '测试工程师'],
    questions: [
      { questionTitle: '版本', questionType: 4, isRequired: true },
      { questionTitle: '未关闭问题', questionType: 3, isRequired: true },
      { questionTitle: '可以发布', questionType: 1, options: ['是', '否'] },
    ],
  },
  {
    title: '销售数据',
    posts: ['总经理', '市场经理', '客户经理', '采购经理', '采购专员'],
    questions: [
      { questionTitle: '拜访客户数', questionType: 3, isRequired: true },
      { questionTitle: '成交金额(元)', questionType: 3, isRequired: true },
      { questionTitle: '沟通方式', questionType: 2, options: ['上门', '电话', '线上会议'] },
      { questionTitle: '下次拜访', questionType: 5 },
    ],
  },
  {
    title: '行政日报数据',
    posts: ['人事主管', '行政专员', '财务主管', '仓储主管'],
    questions: [
      { questionTitle: '处理事项数', questionType: 3, isRequired: true },
      { questionTitle: '待协调事项', questionType: 4 },
    ],
  },
]

export function seedForms(services: Services, companyId: string) {
  const questions = questionFormsOf(services)
  for (const form of forms) questions.forms.insert(form, { companyId })
}

interface Sample {
  from: string
  to: string[]
  copies: string[]
  type: string
  title: string
  daysAgo: number
  content: string
  /** Answers to the first form for the writer's job title. */
  answers?: (string | string[])[]
  ctype?: string
  isDraft?: true
  /** User names and comments. */
  comments?: [string, string][]
}

const samples: Sample[] = [
  {
    from: 'linxm',
    to: ['zhoumy'],
    copies: ['mawj'],
    type: '月报',
    title: '研发中心月度汇报',
    daysAgo: 20,
    content:
      '<p>移动端 2.2 版按期上线，崩溃率降到 <strong>0.08%</strong>。</p><table><tbody><tr><th>项目</th><th>进度</th></tr><tr><td>渠道系统</td><td>80%</td></tr><tr><td>支付接口</td><td>100%</td></tr></tbody></table><p>下月重点是启明医疗的交付。</p>',
    comments: [['zhoumy', '交付前请再做一次压力测试。']],
  },
  {
    from: 'huangyt',
    to: ['linxm', 'zhoumy'],
    copies: ['liusy', 'zhengkx'],
    type: '周报',
    title: '市场部周报',
    daysAgo: 6,
    content: '<p>本周新增 3 家意向客户，启明医疗进入合同阶段。</p><p>需要研发中心支持一次技术交流。</p>',
    answers: ['9', '128000', ['上门', '线上会议'], ''],
  },
  {
    from: 'zhoumy',
    to: ['linxm', 'huangyt', 'mawj', 'gaoyh'],
    copies: ['hejs'],
    type: '季报',
    title: '公司季度经营汇报',
    daysAgo: 4,
    ctype: '2',
    content:
      '<h2>经营概况</h2><table><tbody><tr><th>指标</th><th>目标</th><th>完成</th></tr><tr><td>营业收入</td><td>860 万</td><td>912 万</td></tr><tr><td>新签客户</td><td>12</td><td>14</td></tr></tbody></table><h2>下季度</h2><ul><li>完成渠道系统的推广</li><li>客服响应时间降到 10 分钟以内</li></ul>',
  },
  {
    from: 'chenyn',
    to: ['linxm'],
    copies: ['zhaozx', 'wujj'],
    type: '日报',
    title: '客户端日报',
    daysAgo: 1,
    content: '<p>完成离线消息的重发，修复两处闪退。</p>',
    answers: ['正常', ['开发', '修复问题'], '4', '需要一台旧系统的测试机', ''],
    comments: [['linxm', '测试机已申请，明天到。']],
  },
  {
    from: 'linxm',
    to: ['zhoumy'],
    copies: ['huangyt'],
    type: '周报',
    title: '研发中心周报',
    daysAgo: 0,
    isDraft: true,
    content: '<p>本周完成：</p><p>下周计划：</p>',
  },
]

export function seedReports(services: Services, companyId: string) {
  const { people, now } = services
  if (!people.hasSamplePeople(companyId)) return
  let clock = now()
  const pastServices = forSamples(services, () => clock)
  const reports = reportsOf(pastServices)
  const questions = questionFormsOf(pastServices)
  const comments = commentsOf(services)
  const receivers = (names: string[]) =>
    names.map(name => {
      const { userId, dept } = people.byUserName(name)
      return [dept!.deptId, dept!.deptId, userId]
    })
  const types = dictionaries.get('work_type')!

  for (const sample of samples) {
    const date = new Date(now())
    date.setDate(date.getDate() - sample.daysAgo)
    // Reports are written at 17:40, but not in the future.
    clock = Math.min(new Date(`${formatDate(date, 'YYYY-MM-DD')}T17:40`).getTime(), now())
    const writer = people.byUserName(sample.from)
    const fillForm = () => {
      const [{ questionFormId }] = questions.formsFor(writer)
      const resultDetailList = questions
        .get(writer, questionFormId)
        .questionFormDetailList.map((question, index) => ({
          ...question,
          result: JSON.stringify(sample.answers![index]),
        }))
      questions.submit(writer, questionFormId, resultDetailList)
      return JSON.stringify([{ resultDetailList }])
    }
    const id = reports.save(
      writer,
      reportForm.parse({
        title: sample.title,
        type: types.find(({ dictLabel }) => dictLabel === sample.type)!.dictCode,
        recipient: receivers(sample.to),
        carbon: receivers(sample.copies),
        content: sample.content,
        ctype: sample.ctype,
        operation: sample.isDraft ? 1 : 2,
        formContent: sample.answers && fillForm(),
      }),
    )
    for (const [name, content] of sample.comments ?? []) {
      const { userId } = people.byUserName(name)
      reports.open(people.byUserName(name), id)
      comments.records.insert(
        { businessId: id, threadId: '', content, voucher: [] },
        { companyId, ownerId: userId, createdAt: Math.min(clock + 3600_000, now()) },
      )
    }
  }
}
