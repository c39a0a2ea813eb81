import type { WorkOrderStatusCounts } from '@/api/records/workOrders'
import { getWorkOrderStatusNub } from '@/api/workOrder'
import { codeToId, parseUserCode } from '@/app/people/organization'
import { useOrganizationStore } from '@/stores/organization'
import { useSignedIn } from '@/stores/signedIn'
import type { ChatContext } from '@/features/chat/chatContext'

export const blankSearch = (status: number | '' = 1, hasCooperativeFile: number | '' = '') => ({
  showType: 4,
  title: '',
  hasCooperativeFile,
  isRepetition: '',
  initiator: '',
  principal: '',
  pageNum: 1,
  pageSize: 10,
  status,
  startTime: [] as string[],
  type: 3,
  timeType: 3,
})

const countSearch = () => ({
  showType: 4,
  title: '',
  hasCooperativeFile: '',
  isRepetition: '',
  initiator: '',
  principal: '',
  status: '',
  startTime: '',
  type: '',
  timeType: '',
})

/** Filter for work orders. 1: with files that several people edit, 2: without. */
export const sharedFileOptions = [
  { label: '工单/闪记', value: 2 },
  { label: 'rora', value: 1 },
]
export const workTypes = [
  { label: '工单', value: 3 },
  { label: '闪记', value: 1 },
  { label: '问题', value: 2 },
]
export const roleList = [
  { label: '我参与', value: 4 },
  { label: '我发起', value: 1 },
  { label: '我负责', value: 2 },
]

type People = Pick<ChatContext, 'isGroup' | 'members' | 'to'>

export function otherUserIds({ isGroup, members, to }: People) {
  const ownCode = useSignedIn().user?.userCode
  const codes = isGroup ? members.map(({ userID }) => userID).filter(code => code !== ownCode) : [to]
  return codes.map(
    code => codeToId(useOrganizationStore().organizationList, code) || parseUserCode(code).userId,
  )
}

/** Filters work orders between the user and the other people in the chat, by the user's role. */
export function peopleFilter(chat: People, showType: number) {
  const userId = useSignedIn().user?.userId ?? ''
  const otherIds = otherUserIds(chat)
  // In a group without other members, "-" finds nothing. An empty text would find everything.
  const otherIdsText = otherIds.join() || '-'
  if (showType === 1) return { initiator: userId, principal: otherIdsText }
  if (showType === 2) return { initiator: otherIdsText, principal: userId }
  // The server also looks for these people among the assignees, so their ids are only sent once.
  return { initiator: [userId, ...otherIds].join() }
}

export async function loadChatWorkOrderCount(chat: People) {
  const answer = await getWorkOrderStatusNub({ ...countSearch(), ...peopleFilter(chat, 4) })
  return answer && unfinishedTotal(answer.data)
}

/** Number of work orders that are neither reviewed nor cancelled. */
export const unfinishedTotal = ({ completed, notStart, overdue, underway }: WorkOrderStatusCounts) =>
  completed + notStart + overdue + underway
