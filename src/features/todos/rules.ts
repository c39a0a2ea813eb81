import type { AttachmentItem } from '@/api/records/common'
import type { OrganizationNode, StaffLists } from '@/api/records/people'
import type { AgencyJobItem, AgencyJobReceiver, TodoStatus } from '@/api/records/todos'
import { timeToDate, durationText } from '@/app/formatting/dates'
import { canEditOnline } from '@/app/files/fileNames'
import { attachmentsOf, type AttachmentsValue } from '@/components/files/attachments'

/** The user's role. 5 stands for to-dos that wait for a review. */
export const roleList = [
  { value: 1, label: '全部' },
  { value: 2, label: '我发起' },
  { value: 3, label: '我负责' },
  { value: 5, label: '待复核' },
]

/** Position of the other person in the company, compared with the user. */
export const levelList = [
  { value: 1, label: '全部' },
  { value: 2, label: '上级' },
  { value: 3, label: '下级' },
  { value: 4, label: '我的' },
  { value: 5, label: '其他' },
]

export const blankSearch = (status: TodoStatus | '' = 2) => ({ showType: 1, status })

export const defaultTabs = () => ({ level: 1, ...blankSearch() })
export type TodoTabs = ReturnType<typeof defaultTabs>

const idsOf = (people: { userId: string }[] = []) => people.map(({ userId }) => userId)

export function toQuery(
  { level, showType, status }: TodoTabs,
  staff: StaffLists | undefined,
  userId: string,
) {
  const [superiorIds, subordinateIds] = [idsOf(staff?.superiorPersonnel), idsOf(staff?.subordinateStaff)]
  if (level === 1)
    return showType === 5 ? { showType: 1, status: 3 as const } : { showType, status, chatWithId: '' }
  if (level === 5) {
    const excludedObjectId = [...new Set([...superiorIds, ...subordinateIds, userId])].join()
    return { showType: 6, status, chatWithId: '', excludedObjectId }
  }
  const chatWithId = { 2: superiorIds, 3: subordinateIds, 4: [userId] }[level]!.join()
  return { showType: 4, status, chatWithId, excludedObjectId: '' }
}

/** Each flag is true if all receivers have one of the listed statuses, or if there are none. */
export function flagsOf({ statuses }: Pick<AgencyJobItem, 'statuses'>) {
  const haveOnly = (...wanted: TodoStatus[]) => statuses.every(status => wanted.includes(status))
  return {
    isComplete: haveOnly(3, 6),
    isReviewed: haveOnly(6),
    isCancel: haveOnly(4),
    hideDown: haveOnly(3, 4, 6),
  }
}

/** Time until or since the deadline. `status` is 1 after the deadline, and 2 before. */
export function countdown(deadline: string, now: number) {
  const delay = now - (timeToDate(deadline)?.getTime() ?? now)
  return delay >= 0
    ? { status: 1, text: `已超时${durationText(delay)}` }
    : { status: 2, text: `剩余${durationText(-delay)}` }
}

/** Returns 2 if a file can be opened online, or else 1. */
export const contentTypeOf = (files: AttachmentItem[]) =>
  files.some(({ type }) => canEditOnline(type)) ? 2 : 1

export const onlineFiles = (document: AttachmentsValue) =>
  attachmentsOf(document).filter(({ type, url, fileUrl }) => canEditOnline(type) && (url || fileUrl))

export const canDeleteAll = (jobs: Pick<AgencyJobReceiver, 'schedule'>[]) =>
  jobs.every(({ schedule }) => !(schedule > 0))

export const progressList = Array.from({ length: 11 }, (_, step) => ({
  label: `${step * 10}%`,
  value: step * 10,
}))

/** Receiver of a to-do. Lists, pickers and other pages have different names for these fields. */
export interface Receiver {
  id: string
  name: string
  avatar?: string
  /** Whether the picker had this person when they were chosen. */
  isColleague?: boolean
}
export const toReceiver = (person: Record<string, unknown>): Receiver => ({
  id: String(person.userId ?? person.id),
  name: String(person.nickName ?? person.name ?? ''),
  avatar: person.avatar as string | undefined,
})

/**
 * Returns the picked people as the new receivers. Receivers who were never in the picker, such as visitors, stay, but
 * not colleagues who have left since.
 */
export const mergeReceivers = (
  picked: OrganizationNode[],
  receivers: Receiver[],
  isListed: (id: string) => boolean,
) => [
  ...picked.map(({ id, name, avatar }) => ({ id, name, avatar, isColleague: true })),
  ...receivers.filter(({ id, isColleague }) => !isColleague && !isListed(id)),
]

/** For example "12-25 18:00:00 截止". The year is shown if it differs from `year`. */
export const deadlineText = (time: string, year: number) =>
  `${Number(time.split('-')[0]) === year ? time.slice(5) : time} 截止`

/** Elapsed part of a period: 1 is the whole period, more is overdue. Undefined for a period without length. */
export function elapsedFraction(
  { demandStartTime, demandEndTime }: Record<'demandStartTime' | 'demandEndTime', string>,
  now: number,
) {
  const [start, end] = [demandStartTime, demandEndTime].map(time => timeToDate(time)?.getTime() ?? NaN)
  return end > start ? Math.max((now - start) / (end - start), 0) : undefined
}
