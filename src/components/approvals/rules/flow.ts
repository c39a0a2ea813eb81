import type { CarbonUser, WorkflowDetails } from '@/api/records/approvals'
import type { AttachmentItem } from '@/api/records/common'
import { timeToDate } from '@/app/formatting/dates'
import { decodeSafely } from '@/app/formatting/values'

/** A person in the flow of an approval: the requester, or the approver of a step. */
export interface FlowEntry {
  /**
   * 0: the requester. Approvers: 2: the requester's superior, 3: holder of a job position, 4: the requester, others:
   * a named person.
   */
  type: number
  name: string
  avatar?: string
  /** Chat account. */
  userCode?: string
  postName?: string
  /** `userId` */
  approver?: string
  /** 1: waiting, 2: approved, 3: rejected. */
  status?: 1 | 2 | 3
  /** Time of the decision or, in the first entry, of the submission. */
  time?: string
  /** Time of the submission. Only in the first entry. */
  createTime?: string
  sort?: number
  /** In minutes. 0: no limit. */
  limitTime?: number | ''
  /** In percent. */
  completionProgress?: number
  specialApproval?: 0 | 1
  /** By how much the decision was late. */
  timeoutTime?: string
  /** HTML. */
  remark?: string
  voucher?: AttachmentItem[]
  rebutReason?: string
  /** Recipients of a copy. */
  child?: CarbonUser[]
  workflowDetailId?: string
}

/** Time units of to-dos in seconds: hour, day, week and 30 days. */
export const secondsOfUnit: Record<number, number> = { 1: 3600, 2: 86_400, 3: 604_800, 4: 2_592_000 }

export function daysHoursMinutes(minutes = 0) {
  const d = Math.max(0, Math.floor(minutes / 1440))
  const h = Math.max(0, Math.floor((minutes - d * 1440) / 60))
  const m = minutes - d * 1440 - h * 60
  return { d, h, m, text: `${d}天${h}时${m}分` }
}

/** Returns by how much an open step exceeds its time limit, or an empty text. */
export function overdueText(flow: readonly FlowEntry[], entry: FlowEntry, now: number) {
  const position = flow.indexOf(entry)
  const previous = flow[position - 1]
  const start = position < 2 ? flow[0]?.createTime : previous.status === 2 && previous.time
  const deadline = (start ? timeToDate(start)!.getTime() : Infinity) + Number(entry.limitTime || 0) * 60_000
  if (!entry.limitTime || deadline >= now) return ''
  return `已超时${daysHoursMinutes(Math.floor((now - deadline) / 60_000)).text}`
}

/** Template fields and decisions store their files as paths, separated by ",". */
const splitPaths = (paths = '') => paths.split(',').filter(Boolean)

/** The stored path ends in the name of the file. */
function fileOf(url: string): AttachmentItem {
  const name = decodeSafely(url.slice(url.lastIndexOf('/') + 1))
  return { uid: url, url, name, type: name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : '' }
}
export const attachmentsOfPaths = (paths?: string) => splitPaths(paths).map(fileOf)

/** Returns the paths of files, separated by ",", each followed by the file's name. */
export const toFilePaths = (files: readonly AttachmentItem[]) =>
  files
    .map(({ url, name }) => {
      const ending = `/${encodeURIComponent(name)}`
      // Paths copied from an earlier approval already end in the file's name.
      return url.endsWith(ending) || url.endsWith(`/${name}`) ? url : url + ending
    })
    .join()

export const approvalFlow = ({ mod, details, upLimitTime = [] }: WorkflowDetails): FlowEntry[] => [
  {
    type: 0,
    name: mod.sponsorName,
    avatar: mod.sponsorAvatar,
    userCode: mod.sponsorCode,
    status: 2,
    time: mod.startTime,
    createTime: mod.createTime,
    remark: mod.remark,
  },
  ...details.map((step, index) => ({
    type: step.personType,
    name: step.approverName,
    avatar: step.approverAvatar,
    userCode: step.approverCode,
    postName: step.postName,
    approver: step.approver,
    status: step.status,
    time: step.processingTime,
    sort: step.sort,
    limitTime: upLimitTime[index] || 0,
    completionProgress: step.completionProgress,
    specialApproval: step.specialApproval,
    timeoutTime: step.timeoutTime,
    remark: step.remark,
    voucher: attachmentsOfPaths(step.voucher),
    rebutReason: step.rebutReason,
    child: step.carbonMap ?? [],
    workflowDetailId: step.workflowDetailId,
  })),
]

export const currentStep = ({ mod, details }: WorkflowDetails) =>
  details.find(({ sort }) => sort === mod.detailSort)
