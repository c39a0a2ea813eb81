import type { HelperName } from './defaultHelpers'

/** The kinds of records that questions find, with the helpers that search them. All other helpers search everything. */
const searchedBy = {
  工单: ['工单助手', '市场助手', '产品助手', '测试助手', '财务助手'],
  会议: ['会议帮手', '产品助手'],
  拜访: ['会议帮手', '市场助手'],
  客户: ['市场助手'],
  联系人: ['市场助手'],
  客户跟进: ['市场助手'],
  意向产品: ['市场助手'],
  报价: ['市场助手', '财务助手'],
  合同: ['市场助手', '财务助手'],
  订单: ['市场助手', '财务助手'],
  产品: ['市场助手', '产品助手'],
  项目: ['产品助手', '测试助手'],
  目标: ['市场助手', '产品助手'],
  汇报: ['市场助手', '产品助手', '测试助手'],
  审批: ['财务助手'],
  智库: ['新人向导', '测试助手', '财务助手'],
  文件: ['文件助手', '新人向导', '会议帮手', '财务助手'],
  同事: ['通讯录助手', '新人向导', '市场助手', '财务助手'],
  聊天: ['聊天回顾', '新人向导', '会议帮手', '市场助手', '产品助手', '测试助手', '财务助手'],
  邮件: ['市场助手'],
  重点: [],
} satisfies Record<string, HelperName[]>

export type SearchedKind = keyof typeof searchedBy
export const searchedKinds = Object.keys(searchedBy) as SearchedKind[]

/** Returns an empty list for helpers that search everything. */
export const searchedKindsOf = (botName: string) =>
  searchedKinds.filter(kind => (searchedBy[kind] as string[]).includes(botName))
