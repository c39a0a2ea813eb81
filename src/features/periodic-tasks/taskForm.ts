import type { AttachmentItem } from '@/api/records/common'
import type { OrganizationNode } from '@/api/records/people'
import type { PeriodicTask, RemindedEntry } from '@/api/records/periodicTasks'
import { formatDate } from '@/app/formatting/dates'
import { required, valid } from '@/components/fields/rules'
import { attachmentsOf } from '@/components/files/attachments'
import { monthList, quarterMonthList } from './options'

type RemindedType = PeriodicTask['remindedType']

const listKeys = { 1: 'remindedCompanies', 2: 'remindedDepts', 3: 'remindedUsers' } as const
const idKeys = { 1: 'companyId', 2: 'deptId', 3: 'userId' } as const
const nameKeys = { 1: 'companyName', 2: 'deptName', 3: 'userName' } as const

/** A company, department or member whom a task reminds. */
export interface Recipient {
  id: string
  name: string
  userCode?: string
}

/** Formats the time of a one-time reminder, without seconds. */
export const formatMinute = (moment: number) => formatDate(moment, 'YYYY-MM-DD HH:mm:00')

/** Returns the form for a new task. By default, it reminds once, now. */
export const blankTask = (now: number) => ({
  title: '',
  content: '',
  timeType: 5 as PeriodicTask['timeType'],
  cronExpression: formatMinute(now),
  timeObj: { list: [] as number[], time: '', month: '' },
  remindMethod: [1],
  remindedType: 1 as RemindedType,
  reminded: [] as Recipient[],
  executeMethod: 1 as PeriodicTask['executeMethod'],
  executeNumber: '' as PeriodicTask['executeNumber'],
  linkUrl: '',
  linkType: 0,
  isSchedule: true,
  annex: [] as AttachmentItem[],
})
export type TaskForm = ReturnType<typeof blankTask> &
  Partial<Pick<PeriodicTask, 'periodicTaskId' | 'scheduleId'>>

export function taskToForm(task: PeriodicTask): TaskForm {
  const { remindedType: type } = task
  return {
    ...task,
    remindMethod: task.remindMethod.split(',').filter(Boolean).map(Number),
    reminded: task[listKeys[type]].map(entry => ({
      id: entry[idKeys[type]] ?? '',
      name: entry[nameKeys[type]] ?? '',
    })),
    isSchedule: !!task.scheduleId,
    annex: attachmentsOf(task.annex),
  }
}

export function formToTask({ reminded, scheduleId, ...form }: TaskForm, status: PeriodicTask['status']) {
  const { remindedType: type, periodicTaskId = '' } = form
  const entries = reminded.map(({ id, userCode = '' }): RemindedEntry & { periodicTaskId: string } => ({
    [idKeys[type]]: id,
    userCode,
    periodicTaskId,
  }))
  return {
    ...form,
    status,
    remindMethod: form.remindMethod.join(),
    remindedCompanies: [] as RemindedEntry[],
    remindedDepts: [] as RemindedEntry[],
    remindedUsers: [] as RemindedEntry[],
    [listKeys[type]]: entries,
    remindedUserNames: joinNames(reminded),
    isSchedule: form.isSchedule ? scheduleId || '0' : '',
    annex: JSON.stringify(form.annex),
  }
}

export const joinNames = (reminded: readonly Recipient[]) => reminded.map(({ name }) => name).join()

/** Cuts off the organisation tree below companies (1), departments (2) or members (3). */
export const pruneTree = (type: RemindedType, tree: readonly OrganizationNode[]): OrganizationNode[] =>
  tree
    .filter(node => node.type <= type)
    .map(node => {
      const children = pruneTree(type, node.sysDeptInfo ?? [])
      return { ...node, sysDeptInfo: children.length ? children : undefined }
    })

/** Keeps only nodes of this type, because ticking a department also ticks everything below it. */
export const toRecipients = (type: RemindedType, ticked: readonly OrganizationNode[]): Recipient[] =>
  ticked.filter(node => node.type === type).map(({ id, name, userCode }) => ({ id, name, userCode }))

const timeMissing = '请选择触发时间'
const countMissing = '请输入执行次数'

/** Returns the error message for an incomplete recurrence, or an empty text. */
export function recurrenceProblem({
  timeType,
  timeObj: { list, month },
}: Pick<TaskForm, 'timeType' | 'timeObj'>) {
  const isPossible = (day: number) => timeType !== 4 || day <= 7
  // Yearly and quarterly tasks name their months differently.
  const months = { 1: monthList, 2: quarterMonthList }[timeType as number]
  return list.some(isPossible) && (!months || months.includes(month)) ? '' : timeMissing
}

export const rules = {
  content: [required('请输入内容')],
  remindedUserNames: [required('请选择')],
  cronExpression: [required(timeMissing)],
  executeNumber: [required(countMissing), valid(text => Number(text) >= 1, countMissing)],
}
