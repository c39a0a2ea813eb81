import type { CrmBadge } from '@/api/records/crm'

/** What a CRM list shows: records by what the user has to do with them. */
export const crmQueryType = [
  { value: 1, label: '我负责的' },
  { value: 2, label: '待我审核' },
  { value: 3, label: '我已审核' },
  { value: 4, label: '抄送我的' },
  { value: 5, label: '全部' },
  { value: 6, label: '我下属跟进的' },
  { value: 7, label: '公共池' },
]

const scopeOfBadge: Record<string, number> = { 1: 1, 2: 2, 3: 4 }

/** How many records there are, by the number of their tab. */
export const countsOf = (badges: CrmBadge[]): Record<number, number> =>
  Object.fromEntries(badges.map(({ tipType, tipCount }) => [scopeOfBadge[tipType] ?? 7, tipCount]))
