import type { AttachmentItem } from '@/api/records/common'
import type { OrganizationNode } from '@/api/records/people'
import type { PeriodicTask, RemindedEntry } from '@/api/records/periodicTasks'
import { formatDate } from '@/app/dates'
import { required, valid } from '@/components/fields/rules'
import { attachmentsOf } from '@/components/files/attachments'
import { monthList, seasonList } from './tables'

type Type = PeriodicTask['remindedType']

const nameOfList = { 1: 'remindedCompanies', 2: 'remindedDepts', 3: 'remindedUsers' } as const
const nameOfId = { 1: 'companyId', 2: 'deptId', 3: 'userId' } as const
const nameOfName = { 1: 'companyName', 2: 'deptName', 3: 'userName' } as const

/** Whom a task reminds: a company, a department or a member. */
export interface Reminded {
  id: string
  name: string
  userCode?: string
}

/** The moment of a task that reminds once, to the minute. */
export const minuteOf = (moment: number) => formatDate(moment, 'YYYY-MM-DD HH:mm:00')

/** A new task. It reminds once, now. */
export const blankTask = (now: number) => ({
  title: '',
  content: '',
  timeType: 5 as PeriodicTask['timeType'],
  cronExpression: minuteOf(now),
  timeObj: { list: [] as number[], time: '', month: '' },
  remindMethod: [1],
  remindedType: 1 as Type,
  reminded: [] as Reminded[],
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
    reminded: task[nameOfList[type]].map(entry => ({
      id: entry[nameOfId[type]] ?? '',
      name: entry[nameOfName[type]] ?? '',
    })),
    isSchedule: !!task.scheduleId,
    annex: attachmentsOf(task.annex),
  }
}

export function formToTask({ reminded, scheduleId, ...form }: TaskForm, status: PeriodicTask['status']) {
  const { remindedType: type, periodicTaskId = '' } = form
  const entries = reminded.map(({ id, userCode = '' }): RemindedEntry & { periodicTaskId: string } => ({
    [nameOfId[type]]: id,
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
    [nameOfList[type]]: entries,
    remindedUserNames: namesOf(reminded),
    isSchedule: form.isSchedule ? scheduleId || '0' : '',
    annex: JSON.stringify(form.annex),
  }
}

export const namesOf = (reminded: readonly Reminded[]) => reminded.map(({ name }) => name).join()

/** The organisation down to companies (1), departments (2) or members (3). */
export const treeDownTo = (type: Type, tree: readonly OrganizationNode[]): OrganizationNode[] =>
  tree
    .filter(node => node.type <= type)
    .map(node => {
      const below = treeDownTo(type, node.sysDeptInfo ?? [])
      return { ...node, sysDeptInfo: below.length ? below : undefined }
    })

/** Whoever ticks a department ticks all below it as well. */
export const remindedOf = (type: Type, ticked: readonly OrganizationNode[]): Reminded[] =>
  ticked.filter(node => node.type === type).map(({ id, name, userCode }) => ({ id, name, userCode }))

const timeProblem = '请选择触发时间'
const timesProblem = '请输入执行次数'

/** What a rhythm lacks. */
export function rhythmProblem({
  timeType,
  timeObj: { list, month },
}: Pick<TaskForm, 'timeType' | 'timeObj'>) {
  const isKnown = (day: number) => timeType !== 4 || day <= 7
  // Each of the two has names of its own for its months.
  const months = { 1: monthList, 2: seasonList }[timeType as number]
  return list.some(isKnown) && (!months || months.includes(month)) ? '' : timeProblem
}

export const rules = {
  content: [required('请输入内容')],
  remindedUserNames: [required('请选择')],
  cronExpression: [required(timeProblem)],
  executeNumber: [required(timesProblem), valid(text => Number(text) >= 1, timesProblem)],
}
