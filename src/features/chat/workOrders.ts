import { getWorkOrderStatusNub } from '@/api/workOrder'
import { codeToId } from '@/app/organization'
import { useOrganizationStore } from '@/stores/organization'
import { useRootStore } from '@/stores/root'
import type { OpenChat } from './openChat'

/** What the work orders beside a chat are asked with. */
export const SearchForm = (status: number | '' = 1, hasCooperativeFile: number | '' = '') => ({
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
export const SearchStatusForm = () => ({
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
export const toplist = [
  { label: '工单/闪记', value: 2 },
  { label: 'rora', value: 1 },
]
export const radiolist = [
  { label: '工单', value: 3, code: 'workOrder', count: 0 },
  { label: '闪记', value: 1, code: 'flash', count: 0 },
  { label: '问题', value: 2, code: 'share', count: 0 },
]
export const showTypeList = [
  { label: '我参与', value: 4 },
  { label: '我发起', value: 1 },
  { label: '我负责', value: 2 },
]

/** The user ids of the others in the chat, joined by ","; empty for each who is outside the company. */
export function othersOf({ isGroup, members, to }: Pick<OpenChat, 'isGroup' | 'members' | 'to'>) {
  const me = useRootStore().user?.userCode
  const codes = isGroup ? members.map(({ userID }) => userID).filter(code => code !== me) : [to]
  return codes.map(code => codeToId(useOrganizationStore().organizationList, code))
}

/** How many work orders the user shares with the people of the chat. Nothing when it can't be told. */
export async function chatWorkOrderTotal(chat: OpenChat) {
  const people = [useRootStore().user?.userId, ...othersOf(chat)].join(',')
  const answer = await getWorkOrderStatusNub({ ...SearchStatusForm(), principal: people, initiator: people })
  if (!answer) return
  const { completed, notStart, overdue, underway } = answer.data
  return completed + notStart + overdue + underway
}
