import type { TodoStatus } from '@/api/records/todos'

/** Ordered by value: `statusChip` uses the status as the index. */
export const statusList: { value: TodoStatus | ''; label: string; color?: string }[] = [
  { value: '', label: '全部' },
  { value: 1, label: '未开始', color: '#169BD5' },
  { value: 2, label: '进行中', color: '#49B854' },
  { value: 3, label: '待复核', color: '#F59A23' },
  { value: 4, label: '已取消', color: '#AAAAAA' },
  { value: 5, label: '已逾期', color: '#D9001B' },
  { value: 6, label: '已复核', color: '#4B7902' },
]
export const statusChip = (status: TodoStatus) => statusList[status]
