import type { AttachmentItem } from '@/api/records/common'
import type { OrganizationNode, StaffLists } from '@/api/records/people'
import type { AgencyJobItem, AgencyJobReceiver, TodoStatus } from '@/api/records/todos'
import { timeToDate, durationText } from '@/app/dates'
import { onlineEdit } from '@/app/fileNames'
import { attachmentsOf, type FieldValue } from '@/components/files/attachments'

/** In which role the user looks at the to-dos. 5 asks for those that wait for a review. */
export const typeList = [
  { value: 1, label: '全部' },
  { value: 2, label: '我发起' },
  { value: 3, label: '我负责' },
  { value: 5, label: '待复核' },
]

/** Who is at the other end. */
export const levelTypeList = [
  { value: 1, label: '全部' },
  { value: 2, label: '上级' },
  { value: 3, label: '下级' },
  { value: 4, label: '我的' },
  { value: 5, label: '其他' },
]

export const blankSearch = (status: TodoStatus | '' = 2) => ({ showType: 1, status })

/** The tabs of the list. */
export const firstTabs = () => ({ level: 1, ...blankSearch() })
export type TodoTabs = ReturnType<typeof firstTabs>

const idsOf = (people: { userId: string }[] = []) => people.map(({ userId }) => userId)

/** What the list is asked with. */
export function searchOf({ level, showType, status }: TodoTabs, staff: StaffLists | undefined, me: string) {
  const [above, below] = [idsOf(staff?.superiorPersonnel), idsOf(staff?.subordinateStaff)]
  if (level === 1)
    return showType === 5 ? { showType: 1, status: 3 as const } : { showType, status, chatWithId: '' }
  if (level === 5) {
    const excludedObjectId = [...new Set([...above, ...below, me])].join()
    return { showType: 6, status, chatWithId: '', excludedObjectId }
  }
  const chatWithId = { 2: above, 3: below, 4: [me] }[level]!.join()
  return { showType: 4, status, chatWithId, excludedObjectId: '' }
}

/** How all receivers of a task stand together. Without any it is complete in every way. */
export function flagsOf({ statuses }: Pick<AgencyJobItem, 'statuses'>) {
  const all = (...wanted: TodoStatus[]) => statuses.every(status => wanted.includes(status))
  return { isComplete: all(3, 6), isReviewed: all(6), isCancel: all(4), hideDown: all(3, 4, 6) }
}

/** How long there is still, or how long it is late. */
export function isOverdue(end: string, now: number) {
  const late = now - (timeToDate(end)?.getTime() ?? now)
  return late >= 0
    ? { status: 1, text: `已超时${durationText(late)}` }
    : { status: 2, text: `剩余${durationText(-late)}` }
}

/** 2 for files that can be edited online. */
export const contentTypeOf = (files: AttachmentItem[]) => (files.some(({ type }) => onlineEdit(type)) ? 2 : 1)

/** The stored files that can be edited online. */
export const editableFiles = (document: FieldValue) =>
  attachmentsOf(document).filter(({ type, url, fileUrl }) => onlineEdit(type) && (url || fileUrl))

export const canDeleteAll = (jobs: Pick<AgencyJobReceiver, 'schedule'>[]) =>
  jobs.every(({ schedule }) => !(schedule > 0))

export const progressList = Array.from({ length: 11 }, (_, step) => ({
  label: `${step * 10}%`,
  value: step * 10,
}))

/** Someone who gets a to-do. Lists, pickers and other pages name their fields differently. */
export interface Receiver {
  id: string
  name: string
  avatar?: string
}
export const receiverOf = (person: Record<string, unknown>): Receiver => ({
  id: String(person.userId ?? person.id),
  name: String(person.nickName ?? person.name ?? ''),
  avatar: person.avatar as string | undefined,
})

/** The picker knows colleagues alone: who was chosen elsewhere stays, such as visitors. */
export const withUnlisted = (
  picked: OrganizationNode[],
  before: Receiver[],
  isListed: (id: string) => boolean,
) => [
  ...picked.map(({ id, name, avatar }) => ({ id, name, avatar })),
  ...before.filter(({ id }) => !isListed(id)),
]

/** "12-25 18:00 截止"; another year is named. */
export const deadlineText = (time: string, year: number) =>
  `${Number(time.split('-')[0]) === year ? time.slice(5) : time} 截止`

/** How much of a period has passed, as a part of 1. Nothing for a period without length. */
export function elapsed(
  { demandStartTime, demandEndTime }: Record<'demandStartTime' | 'demandEndTime', string>,
  now: number,
) {
  const [start, end] = [demandStartTime, demandEndTime].map(time => timeToDate(time)?.getTime() ?? NaN)
  return end > start ? Math.max((now - start) / (end - start), 0) : undefined
}
