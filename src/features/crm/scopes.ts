import type { CrmBadge } from '@/api/records/crm'

export const scopeList = [
  { value: 1, label: '我负责的' },
  { value: 2, label: '待我审核' },
  { value: 3, label: '我已审核' },
  { value: 4, label: '抄送我的' },
  { value: 5, label: '全部' },
  { value: 6, label: '我下属跟进的' },
  { value: 7, label: '公共池' },
]

const scopeOfBadge: Record<string, number> = { 1: 1, 2: 2, 3: 4 }

export const toTabCounts = (badges: CrmBadge[]): Record<number, number> =>
  Object.fromEntries(badges.map(({ tipType, tipCount }) => [scopeOfBadge[tipType] ?? 7, tipCount]))
