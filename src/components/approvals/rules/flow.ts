import type { CarbonUser, WorkflowDetails } from '@/api/records/approvals'
import type { AttachmentItem } from '@/api/records/common'
import { timeToDate } from '@/app/formatting/dates'
import { decodeSafely } from '@/app/formatting/values'

/** Someone in the flow of an approval: its sponsor first, then one for each step. */
export interface FlowEntry {
  /** 0 the sponsor; of a step 2 the department's head, 3 who holds a post, 4 the sponsor, else a named person. */
  type: number
  name: string
  avatar?: string
  /** Their chat account. */
  userCode?: string
  postName?: string
  /** Their `userId`. */
  approver?: string
  /** 1 waits, 2 passed, 3 rejected. */
  status?: 1 | 2 | 3
  /** When they decided. */
  time?: string
  /** When the approval was created: on the sponsor's entry. */
  createTime?: string
  sort?: number
  /** Minutes; 0 sets none. */
  limitTime?: number | ''
  /** Percent. */
  completionProgress?: number
  specialApproval?: 0 | 1
  /** How late it was when it was passed. */
  timeoutTime?: string
  /** HTML. */
  remark?: string
  voucher?: AttachmentItem[]
  rebutReason?: string
  /** Who got a copy. */
  child?: CarbonUser[]
  workflowDetailId?: string
}

/** Seconds of the units in which a to-do's times are counted: hour, day, week and 30 days. */
export const secondsOfUnit: Record<number, number> = { 1: 3600, 2: 86_400, 3: 604_800, 4: 2_592_000 }

export function daysHoursMinutes(minutes = 0) {
  const d = Math.max(0, Math.floor(minutes / 1440))
  const h = Math.max(0, Math.floor((minutes - d * 1440) / 60))
  const m = minutes - d * 1440 - h * 60
  return { d, h, m, text: `${d}天${h}时${m}分` }
}

/** How long an entry of the flow has gone past its limit; nothing while it has not. */
export function overdueText(flow: readonly FlowEntry[], entry: FlowEntry, now: number) {
  const position = flow.indexOf(entry)
  const before = flow[position - 1]
  const start = position < 2 ? flow[0]?.createTime : before.status === 2 && before.time
  const deadline = (start ? timeToDate(start)!.getTime() : Infinity) + Number(entry.limitTime || 0) * 60_000
  if (!entry.limitTime || deadline >= now) return ''
  return `已超时${daysHoursMinutes(Math.floor((now - deadline) / 60_000)).text}`
}

/** Files are kept as their paths, joined by ",". */
const pathsOf = (paths = '') => paths.split(',').filter(Boolean)

/** A file whose stored path ends in its name. */
function fileOf(url: string): AttachmentItem {
  const name = decodeSafely(url.slice(url.lastIndexOf('/') + 1))
  return { uid: url, url, name, type: name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : '' }
}
export const attachmentsOfPaths = (paths?: string) => pathsOf(paths).map(fileOf)

/** The paths of files as approvals keep them, each with the file's own name at its end. */
export const toFilePaths = (files: readonly AttachmentItem[]) =>
  files
    .map(({ url, name }) => {
      const ending = `/${encodeURIComponent(name)}`
      // One that was taken over from an earlier approval has its name.
      return url.endsWith(ending) || url.endsWith(`/${name}`) ? url : url + ending
    })
    .join()

/** The flow of an approval that has begun. */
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

/** The step that decides now. */
export const currentStep = ({ mod, details }: WorkflowDetails) =>
  details.find(({ sort }) => sort === mod.detailSort)
