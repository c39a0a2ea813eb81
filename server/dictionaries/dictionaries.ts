import type { DictionaryEntry } from '../../src/api/records/dictionaries'

/**
 * Labels and their values, which count from 1 by default. Records store the values and codes, which depend on the
 * order, so new labels and lists belong at the end.
 */
const lists: Record<string, string | Record<string, string>> = {
  /** Categories of to-dos. */
  job_tag: '日常工作 项目任务 客户跟进 会议安排 行政事务 其他',
  question_type: '产品问题 技术问题 服务问题 流程问题 其他',
  /** Types of reports. */
  work_type: '日报 周报 月报 季报',
  /** Types of approvals. 1 is leave, 4 changes attendance. */
  workflow_types: { 1: '假期', 2: '行政', 3: '财务', 4: '考勤', 5: '人事', 6: '客户' },
  /** Types of projects. For 12, phones also show income, expenditure and surplus. */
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
  /** Labels of key items. The long value is the default. */
  keynote_type: { 1: '工作', 2: '客户', 3: '会议', 4: '个人', '690563541417340928': '聊天' },
}

/** The edition of all companies on this server, from `version_str`. */
export const edition = '专业版'

/** Lists of options in the app, by type. */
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

/** Industries of companies, online classes and experts. */
export const industries = dictionaries
  .get('industry')!
  .map(({ dictCode, dictLabel }) => ({ industryCode: String(dictCode), industryName: dictLabel }))
