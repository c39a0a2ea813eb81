import type { PeriodicTask } from '@/api/records/periodicTasks'

const numerals = ['一', '二', '三', '四', '五', '六', '七', '八', '九', '十', '十一', '十二']

export const statusList: { value: PeriodicTask['status']; label: string }[] = [
  { value: 0, label: '启用' },
  { value: 1, label: '禁用' },
  { value: 2, label: '暂存' },
]

/** Type 5 reminds once, at a given time. The others recur. */
export const timeTypeList: { value: PeriodicTask['timeType']; label: string }[] = [
  { value: 1, label: '年' },
  { value: 2, label: '季' },
  { value: 3, label: '月' },
  { value: 4, label: '周' },
  { value: 5, label: '日' },
]

export const remindMethodList = [
  { value: 1, label: 'IM短信' },
  { value: 2, label: '手机短信' },
]

export const executeMethodList: { value: PeriodicTask['executeMethod']; label: string }[] = [
  { value: 1, label: '不限' },
  { value: 2, label: '具体次数' },
]

export const remindedTypeList: { value: PeriodicTask['remindedType']; label: string }[] = [
  { value: 1, label: '指定公司' },
  { value: 2, label: '指定部门' },
  { value: 3, label: '指定成员' },
]

export const weekList = [7, 1, 2, 3, 4, 5, 6].map((value, index) => ({
  value,
  label: '日一二三四五六'[index],
}))

/** Values of `month` in a quarterly task: the same month of each quarter. */
export const quarterMonthList = numerals.slice(0, 3).map(number => `每个季度 - 第${number}个月`)

/** Values of `month` in a yearly task. */
export const monthList = numerals.map(number => `${number}月`)
