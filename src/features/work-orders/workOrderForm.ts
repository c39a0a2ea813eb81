import type { AttachmentItem, Id } from '@/api/records/common'
import type { Repetition, WorkOrder } from '@/api/records/workOrders'
import { required, requiredNumber } from '@/components/fields/rules'

export const blankWorkOrder = () => ({
  title: '',
  initiator: null as string | null,
  principal: null as string[] | null,
  /** Users who get a copy. */
  carbon: null as string[] | null,
  /** HTML. */
  description: '',
  attachment: [] as AttachmentItem[],
  cooperativeFile: [] as AttachmentItem[],
  startTime: '',
  endTime: '',
  /** 1: with a period, 2: without. */
  hasLimit: 1,
  /** 1: once, 2: repeating. */
  isRepetition: 1,
  timeType: 1 as Repetition['timeType'],
  repetitionStartTime: '08:00',
  repetitionEndTime: '18:00',
  /** Excluded weekdays of daily work orders: 1 is Monday, 7 is Sunday. */
  skipDayOfWeek: [6, 7],
  repetitionStartWeekday: '' as Repetition['repetitionStartWeekday'],
  repetitionEndWeekday: '' as Repetition['repetitionEndWeekday'],
  isRemind: 1,
  reminderTime: '',
  reminderMode: '',
  repetitionStartDate: '' as Repetition['repetitionStartDate'],
  repetitionEndDate: '' as Repetition['repetitionEndDate'],
  isAvoidRestDays: 1,
  /** 2: progress reports need a file. */
  isNeedVoucher: 1,
  status: 1,
  /** 1: quick note, 2: question, 3: work order. */
  type: 3,
})
export type WorkOrderForm = ReturnType<typeof blankWorkOrder> & { workOrderId?: Id }

export const weekList = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'].map((label, index) => ({
  label,
  value: index + 1,
}))

/** Days of the month, where 32 stands for the last one. 31 can't be selected. */
export const monthList = [
  ...Array.from({ length: 30 }, (_, index) => ({ value: index + 1, label: `${index + 1}号` })),
  { value: 32, label: '月末' },
]

export const rules = {
  principal: [required('请选择负责人')],
  title: [required('请输入标题')],
  isRepetition: [requiredNumber('请选择是否重复')],
  hasLimit: [requiredNumber('请选择期限')],
}

export const choices = {
  isRepetition: [
    { label: '不重复', value: 1 },
    { label: '重复', value: 2 },
  ],
  hasLimit: [
    { label: '有期限', value: 1 },
    { label: '无期限', value: 2 },
  ],
  isNeedVoucher: [
    { label: '无需', value: 1 },
    { label: '需要', value: 2 },
  ],
}

const stringifyFiles = (files: AttachmentItem[]) => (files.length ? JSON.stringify(files) : null)

const parseFiles = (text: string | null) => (text ? (JSON.parse(text) as AttachmentItem[]) : [])
const splitIds = (text: string | null) => (text ? text.split(',') : [])

export const orderToForm = ({ carbonList, ...order }: WorkOrder) => ({
  ...order,
  attachment: parseFiles(order.attachment),
  cooperativeFile: parseFiles(order.cooperativeFile),
  principal: splitIds(order.principal),
  carbon: carbonList?.map(({ carbon }) => carbon) ?? null,
  skipDayOfWeek: splitIds(order.skipDayOfWeek).map(Number),
})

/** Fields that the selected repetition doesn't use are sent empty. */
export function formToWorkOrder(form: WorkOrderForm) {
  const { principal, carbon, ...copy } = JSON.parse(JSON.stringify(form)) as WorkOrderForm
  const kind = copy.isRepetition === 2 ? copy.timeType : 0
  const onlyIf = <T>(used: boolean, value: T) => (used ? value : '')
  return {
    ...copy,
    ...(principal && { principal: principal.join() }),
    ...(carbon && { carbon: carbon.join() }),
    attachment: stringifyFiles(copy.attachment),
    cooperativeFile: stringifyFiles(copy.cooperativeFile),
    repetitionStartTime: onlyIf(kind > 0, copy.repetitionStartTime),
    repetitionEndTime: onlyIf(kind > 0, copy.repetitionEndTime),
    skipDayOfWeek: onlyIf(kind === 1, copy.skipDayOfWeek.join()),
    repetitionStartWeekday: onlyIf(kind === 2, copy.repetitionStartWeekday),
    repetitionEndWeekday: onlyIf(kind === 2, copy.repetitionEndWeekday),
    repetitionStartDate: onlyIf(kind === 3, copy.repetitionStartDate),
    repetitionEndDate: onlyIf(kind === 3, copy.repetitionEndDate),
  }
}
