import { createWorkflow, getExamDetails } from '@/api/approvals'
import { visitConfirm } from '@/api/crm'
import type { WorkflowDetails } from '@/api/records/approvals'
import { formatDate } from '@/app/formatting/dates'
import { toast } from '@/app/toasts'
import { changeData } from '@/chat/changeData'
import type { ChatMessage } from '@/chat/client/types'
import { ask, askText } from '@/components/dialogs/ask'
import { toTripApproval } from './tripApproval'

export interface VisitInvitation {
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
  /** The `userId` of the invited person. */
  peerPeopleId?: string
  visitingRecordId?: string
  /** Approval of the inviter's outing or business trip. */
  workflowId?: string
  /** 1: joins, 2: declines. Missing before the answer. */
  confirmStatus?: number | null
  confirmResult?: string | null
}

type Message = Pick<ChatMessage, 'ID'>

/** Sends the answer to the server, then shows it on the invitation in the chat. */
async function sendAnswer(
  { visitingRecordId, peerPeopleId }: VisitInvitation,
  message: Message,
  reply: { confirmStatus: 1 | 2; confirmResult: string; workflowId: string },
) {
  if (!(await visitConfirm({ visitingRecordId, peerPeopleId, ...reply }))) return false
  const { confirmStatus, confirmResult } = reply
  // The server has the answer. If the user is offline, the card is updated later.
  void changeData(message, { confirmStatus, confirmResult }).catch(error => console.error('visit', error))
  toast('操作成功')
  return true
}

export const refuseVisit = (visit: VisitInvitation, message: Message) =>
  askText('拜访婉拒', visit.confirmResult ?? '', {
    placeholder: '请输入原因',
    maxlength: 500,
    run(reason) {
      if (!reason.trim()) return toast('请输入原因')
      return sendAnswer(visit, message, { confirmStatus: 2, confirmResult: reason.trim(), workflowId: '' })
    },
  })

/** Returns the request for an approval of the same outing or business trip as the inviter's. */
export function peerApproval(inviter: WorkflowDetails, outingPerson?: string) {
  const { mod, upLimitTime, AdOutingRecord: outing, AdBusinessTripRecord: trip } = inviter
  const { workflowSubtype } = mod.workflowTemplate
  const approval = (key: string, form: object) =>
    toTripApproval(Number(workflowSubtype) === 1 ? 1 : 2, mod.workflowTemplateId, upLimitTime, { key, form })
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

/** Creates the user's approval for the visit. After a failed attempt, the server returns the existing one. */
async function createPeerApproval({ visitingRecordId, workflowId = '', peerPeopleId }: VisitInvitation) {
  const inviter = await getExamDetails({ workflowId })
  if (!inviter) return
  return (await createWorkflow({ ...peerApproval(inviter.data, peerPeopleId), visitingRecordId }))?.data
}

export const acceptVisit = (visit: VisitInvitation, message: Message) =>
  ask('确认同行吗？', {
    async run() {
      const workflowId = await createPeerApproval(visit)
      const confirmResult = visit.confirmResult ?? ''
      return !!workflowId && sendAnswer(visit, message, { confirmStatus: 1, confirmResult, workflowId })
    },
  })
