import type { DictionaryEntry } from '../../src/api/records/dictionaries'

/**
 * Labels with their values, which count from 1 where none are given. Records keep them, and the codes, which go by
 * the place of the list: new labels and new lists go to the end.
 */
const lists: Record<string, string | Record<string, string>> = {
  /** Kinds of to-dos. */
  job_tag: '日常工作 项目任务 客户跟进 会议安排 行政事务 其他',
  question_type: '产品问题 技术问题 服务问题 流程问题 其他',
  /** Reports. */
  work_type: '日报 周报 月报 季报',
  /** Templates of approvals. 1 is leave, 4 whatever changes attendance. */
  workflow_types: { 1: '假期', 2: '行政', 3: '财务', 4: '考勤', 5: '人事', 6: '客户' },
  /** Targets. 12 has income and expenditure. */
  plan_type: {
    1: '年度目标',
    2: '季度目标',
    3: '月度目标',
    4: '周目标',
    5: '专项目标',
    12: '经营目标',
  },
  target_unit: '元 美元 欧元 日元',
  /** Areas of the cloud drive. */
  storage_type: '我的文件 共享文件 部门文件 协作文件',
  /** Editions of the app. */
  version_str: '标准版 专业版 旗舰版',
  industry:
    '软件和信息技术服务 制造业 批发和零售业 建筑业 房地产业 金融业 教育 卫生和社会工作 住宿和餐饮业 交通运输和仓储 租赁和商务服务 文化体育和娱乐 农林牧渔业 其他',
  /** Key items. Those that are made in a chat have the long one. */
  keynote_type: { 1: '工作', 2: '客户', 3: '会议', 4: '个人', '690563541417340928': '聊天' },
}

/** The edition that the companies of this server use, one of `version_str`. */
export const edition = '专业版'

/** The lists of values that the app offers, by type. */
export const dictionaries = new Map(
  Object.entries(lists).map(([type, list], index): [string, DictionaryEntry[]] => {
    const values =
      typeof list === 'string'
        ? list.split(' ').map((label, index) => [String(index + 1), label])
        : Object.entries(list)
    return [
      type,
      values.map(([dictValue, dictLabel]) => ({
        dictLabel,
        dictValue,
        dictCode: (index + 1) * 100 + Number(dictValue),
      })),
    ]
  }),
)

/** What companies do, as the university sorts its classes and experts. */
export const industries = dictionaries
  .get('industry')!
  .map(({ dictCode, dictLabel }) => ({ industryCode: String(dictCode), industryName: dictLabel }))
