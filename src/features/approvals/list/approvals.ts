import type { ApprovalStatus } from '@/api/records/approvals'
import type { FilterConfig } from '@/components/search/filterConfig'

/** Tabs by the user's role. `count` is the response field with the number of approvals. */
export const tabs = [
  { label: '待我处理', value: 2, count: 'waitme' },
  { label: '我发起的工作流', value: 1, count: 'me' },
  { label: '我已处理', value: 4, count: 'medo' },
  { label: '抄送列表', value: 3, count: 'carbonme' },
] as const

/** Status filter for approvals that the user has started. */
export const statusOptions = [
  { label: '全部', value: '' },
  { label: '处理通过', value: 2 },
  { label: '处理驳回', value: 3 },
  { label: '待处理', value: 1 },
] as const

export interface Filters {
  operation: (typeof tabs)[number]['value']
  status: ApprovalStatus | ''
  keyword: string
  /** First and last day. */
  startTime: string
  endTime: string
}

export const blankFilters = (operation: string | number = 2): Filters => ({
  operation: tabs.find(({ value }) => value === Number(operation))?.value ?? 2,
  status: '',
  keyword: '',
  startTime: '',
  endTime: '',
})

export const filterFields: FilterConfig[] = [
  { name: '开始时间', view: 'TimeSelect', key: 'startTime', format: 'yyMMdd' },
  { name: '结束时间', view: 'TimeSelect', key: 'endTime', format: 'yyMMdd' },
]

export function rangeProblem({ startTime, endTime }: Pick<Filters, 'startTime' | 'endTime'>) {
  if (!startTime !== !endTime) return '开始时间和结束时间必须都选'
  return startTime > endTime ? '开始时间必须小于结束时间' : ''
}

export const statusChips: Record<ApprovalStatus, { label: string; color?: string }> = {
  1: { label: '待处理', color: 'var(--warning)' },
  2: { label: '处理通过', color: 'var(--success)' },
  3: { label: '处理驳回', color: 'var(--danger)' },
  4: { label: '已撤回' },
}
/** Shown if the user has decided, but other approvers haven't yet. */
export const handledChip = { label: '已处理' }

export const urgencyMark = (urgency: number) => ['', '（加急）'][urgency] ?? '（特急）'
