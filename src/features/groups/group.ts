import { shallowRef } from 'vue'
import { onShow } from '@/app/pageStack'
import { useLoaded } from '@/app/useLoaded'
import { askChat } from '@/chat/askChat'
import { EVENT, TYPES, type Group, type GroupMember } from '@/chat/client/types'
import { onChat } from '@/chat/current'

export const isOwner = ({ selfInfo }: Group) => selfInfo.role === TYPES.OWNER

export const loadGroup = async (groupID: string) =>
  (await askChat(client => client.getGroup(groupID)))?.data.group

/** Everybody in the group, the owner first. */
export async function loadMembers({ groupID, memberCount }: Group) {
  const answer = await askChat(client => client.getGroupMemberList({ groupID, count: memberCount }))
  const members = answer?.data.memberList
  const rank = ({ role }: GroupMember) => (role === TYPES.OWNER ? 0 : 1)
  return members?.toSorted((a, b) => rank(a) - rank(b))
}

/** A group and its members, renewed whenever the page shows and when something happens in the group. */
export function useGroup(groupID: string) {
  const members = shallowRef<GroupMember[]>([])
  const loaded = useLoaded(async () => {
    const group = await loadGroup(groupID)
    const list = group && (await loadMembers(group))
    if (list) members.value = list
    return list && group
  })
  onShow(loaded.reload)
  onChat(EVENT.MESSAGE_RECEIVED, ({ data }) => {
    if (data.some(({ type, to }) => type === TYPES.GROUP_TIP && to === groupID)) void loaded.reload()
  })
  return { ...loaded, group: loaded.value, members }
}

/** Those whom the owner can make their successor or remove. */
export const useOthers = (groupID: string) =>
  useLoaded(async () => {
    const group = await loadGroup(groupID)
    const members = group && (await loadMembers(group))
    return members?.filter(({ role }) => role === TYPES.MEMBER).reverse()
  })
