import { createWorkflow, getExamDetails } from '@/api/approvals'
import { visitConfirm } from '@/api/crm'
import type { WorkflowDetails } from '@/api/records/approvals'
import { formatDate } from '@/app/formatting/dates'
import { toast } from '@/app/toasts'
import { changeData } from '@/chat/changeData'
import type { ChatMessage } from '@/chat/client/types'
import { ask, askText } from '@/components/dialogs/ask'
import { wayRecord } from './way'

/** An invitation to come along to a customer. */
export interface Visit {
  createBy?: string
  customerName?: string
  personnelName?: string
  startTime?: string
  endTime?: string
  latitude?: number | string
  longitude?: number | string
  address?: string
  /** The `userId` of the inviter. */
  createId?: string
  /** The `userId` of who is invited. */
  peerPeopleId?: string
  visitingRecordId?: string
  /** The inviter's own outing or business trip. */
  workflowId?: string
  /** 1 comes along, 2 does not; nothing before the answer. */
  confirmStatus?: number | null
  confirmResult?: string | null
}

type Message = Pick<ChatMessage, 'ID'>

/** Tells the server, then everyone who sees the card. */
async function answer(
  { visitingRecordId, peerPeopleId }: Visit,
  message: Message,
  given: { confirmStatus: 1 | 2; confirmResult: string; workflowId: string },
) {
  if (!(await visitConfirm({ visitingRecordId, peerPeopleId, ...given }))) return false
  const { confirmStatus, confirmResult } = given
  // The answer stands without the card, which follows once there is a line.
  void changeData(message, { confirmStatus, confirmResult }).catch(error => console.error('visit', error))
  toast('操作成功')
  return true
}

export const refuseVisit = (visit: Visit, message: Message) =>
  askText('拜访婉拒', visit.confirmResult ?? '', {
    placeholder: '请输入原因',
    maxlength: 500,
    run(reason) {
      if (!reason.trim()) return toast('请输入原因')
      return answer(visit, message, { confirmStatus: 2, confirmResult: reason.trim(), workflowId: '' })
    },
  })

/** The approval with which a peer asks for the same way as the inviter. */
export function peerApproval(inviter: WorkflowDetails, outingPerson?: string) {
  const { mod, upLimitTime, AdOutingRecord: outing, AdBusinessTripRecord: trip } = inviter
  const { workflowSubtype } = mod.workflowTemplate
  const approval = (key: string, form: object) =>
    wayRecord(Number(workflowSubtype) === 1 ? 1 : 2, mod.workflowTemplateId, upLimitTime, { key, form })
  if (Number(workflowSubtype) === 1) {
    const { duration, attachment, stime, etime, reason, remark } = outing!
    const times = { stime: formatDate(stime), etime: formatDate(etime) }
    const person = { outingPerson, leaveType: 1 }
    return approval('outingRecordEditBo', { ...person, duration, attachment, ...times, reason, remark })
  }
  const { attachment, departureLocation, destinationLocation, transportationMethod } = trip!
  const { otherTransportationMethod, reason, remark } = trip!
  return approval('businessTripRecordEditBo', {
    attachment,
    departureLocation,
    destinationLocation,
    transportationMethod,
    otherTransportationMethod,
    reason,
    remark,
    stime: trip!.stime,
    etime: trip!.etime,
  })
}

/** The user's own approval for the visit. The server has one already when an earlier try got no further. */
async function approvalOf({ visitingRecordId, workflowId = '', peerPeopleId }: Visit) {
  const inviter = await getExamDetails({ workflowId })
  if (!inviter) return
  return (await createWorkflow({ ...peerApproval(inviter.data, peerPeopleId), visitingRecordId }))?.data
}

export const confirmPeers = (visit: Visit, message: Message) =>
  ask('确认同行吗？', {
    async run() {
      const workflowId = await approvalOf(visit)
      const confirmResult = visit.confirmResult ?? ''
      return !!workflowId && answer(visit, message, { confirmStatus: 1, confirmResult, workflowId })
    },
  })
