import type { WorkOrderStatusCounts } from '@/api/records/workOrders'
import { getWorkOrderStatusNub } from '@/api/workOrder'
import { codeToId, parseUserCode } from '@/app/people/organization'
import { useOrganizationStore } from '@/stores/organization'
import { useSignedIn } from '@/stores/signedIn'
import type { ChatContext } from '@/features/chat/chatContext'

/** What the work orders beside a chat are asked with. */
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

/** What their counts are asked with. */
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

/** Work orders without or with files that several people edit. */
export const sharedFileOptions = [
  { label: '工单/闪记', value: 2 },
  { label: 'rora', value: 1 },
]
export const workTypes = [
  { label: '工单', value: 3 },
  { label: '闪记', value: 1 },
  { label: '问题', value: 2 },
]
export const showTypeList = [
  { label: '我参与', value: 4 },
  { label: '我发起', value: 1 },
  { label: '我负责', value: 2 },
]

type People = Pick<ChatContext, 'isGroup' | 'members' | 'to'>

/** The user ids of the others in the chat. */
export function othersOf({ isGroup, members, to }: People) {
  const me = useSignedIn().user?.userCode
  const codes = isGroup ? members.map(({ userID }) => userID).filter(code => code !== me) : [to]
  return codes.map(
    code => codeToId(useOrganizationStore().organizationList, code) || parseUserCode(code).userId,
  )
}

/** Whose work orders a list shows: those between the user and the others in the chat, in the user's role. */
export function peopleOfSearch(chat: People, showType: number) {
  const me = useSignedIn().user?.userId ?? ''
  const others = othersOf(chat)
  // Alone in a group the user shares nothing there, but an empty list would filter nothing.
  const them = others.join() || '-'
  if (showType === 1) return { initiator: me, principal: them }
  if (showType === 2) return { initiator: them, principal: me }
  // One list says both, and each makes the address longer.
  return { initiator: [me, ...others].join() }
}

/** How many work orders the user shares with the people of the chat. Nothing when it can't be told. */
export async function loadChatWorkOrderCount(chat: People) {
  const answer = await getWorkOrderStatusNub({ ...countSearch(), ...peopleOfSearch(chat, 4) })
  return answer && openTotal(answer.data)
}

/** Those that are not reviewed or cancelled. */
export const openTotal = ({ completed, notStart, overdue, underway }: WorkOrderStatusCounts) =>
  completed + notStart + overdue + underway
