export interface Helper {
  botName: string
  description: string
  /** The picture's path, without the server's address. */
  coverUrl?: string
  /** `dictCode` of the product edition that has this helper, such as "专业版". */
  typeId: number
  /** Suggested questions, without names of customers or colleagues. */
  questions: string[]
  instruction: string
}

const sample = <Name extends string>(
  botName: Name,
  picture: string,
  description: string,
  questions: string[],
  instruction = '只依据公司资料回答，并指出依据的是哪一条。',
): Omit<Helper, 'typeId'> & { botName: Name } => ({
  botName,
  coverUrl: `/oss/icon/app/${picture}.png`,
  description,
  questions,
  instruction,
})

export const defaultHelpers = [
  sample('工作助手', 'AI2', '工单、文件、同事和聊天，一次找全', [
    '今天有什么会议？',
    '今天到期的工单有哪些？',
    '本周谁请假？',
  ]),
  sample('工单助手', 'gongdan', '说出标题里的一个词，就能找到工单和它的进展', [
    '今天到期的工单有哪些？',
    '逾期的工单有哪些？',
    '本周到期的工单有哪些？',
  ]),
  sample('通讯录助手', 'mingpian_1', '谁在哪个部门、做什么、怎么联系', [
    '人事主管是谁？',
    '财务主管的电话是多少？',
    '市场部有哪些同事？',
  ]),
  sample('文件助手', 'yunpan3', '按名称找到您有权查看的文件', ['我的文件有哪些？', '有新员工指南吗？']),
  sample('聊天回顾', 'faqi', '想不起在哪个群里说过？问它', [
    '考勤什么时候截止？',
    '消防演练是几点？',
    '投影仪修好了吗？',
  ]),
  sample('新人向导', 'youke', '入职头一个月的问题，都可以先问它', [
    '怎么请假？',
    '人事主管是谁？',
    '漏打卡怎么补卡？',
  ]),
  sample('会议帮手', 'huiyi', '会议和拜访的时间、地点和人，还有会议室', [
    '下次会议是什么时候？',
    '今天有什么会议？',
    '本周有哪些拜访？',
  ]),
  sample('市场助手', 'kehu', '客户、拜访、报价和订单，一问便知', [
    '本周有哪些拜访？',
    '最近有哪些订单？',
    '客户经理有哪几位？',
  ]),
  sample('产品助手', 'guanli', '产品和价格、版本排期、体验问题', [
    '会议平板多少钱？',
    '视频会议终端有哪些版本？',
    '产品有哪些问题？',
  ]),
  sample('测试助手', 'huibao', '构建、压测和已知问题', ['新包测出了哪些问题？', '压测报告在哪里？']),
  sample('财务助手', 'GZL', '预算、合同、订单和制度的来龙去脉', [
    '部门预算怎么填写？',
    '最近有哪些合同？',
    '财务主管是谁？',
  ]),
  sample(
    '写作助手',
    'caog',
    '起草通知、邮件和总结，素材取自公司资料',
    ['写一份放假通知', '写一段本周工作的总结'],
    '帮助同事写作，语气得体，篇幅适中。素材取自公司资料，没有的内容留空待填。',
  ),
]

export type HelperName = (typeof defaultHelpers)[number]['botName']
