import { shallowRef } from 'vue'
import { useLoaded } from '@/app/requests/useLoaded'
import { askChat } from '@/chat/askChat'
import { EVENT, TYPES, type Group, type GroupMember } from '@/chat/client/types'
import { onChat } from '@/chat/currentClient'

export const isOwner = ({ selfInfo }: Group) => selfInfo.role === TYPES.OWNER

export const loadGroup = async (groupID: string) =>
  (await askChat(client => client.getGroup(groupID)))?.data.group

/** Loads all members, or the first `count`. The owner comes first. */
export const loadMembers = async ({ groupID, memberCount }: Group, count = memberCount) =>
  (await askChat(client => client.getGroupMemberList({ groupID, count })))?.data.memberList

/** A group with all members, or the first `count`. Reloaded when the page is shown, and when the group changes. */
export function useGroup(groupID: string, count?: number) {
  const members = shallowRef<GroupMember[]>([])
  const loaded = useLoaded(async () => {
    const group = await loadGroup(groupID)
    const list = group && (await loadMembers(group, count))
    if (list) members.value = list
    return list && group
  }, 'shown')
  onChat(EVENT.MESSAGE_RECEIVED, ({ data }) => {
    if (data.some(({ type, to }) => type === TYPES.GROUP_TIP && to === groupID)) void loaded.reload()
  })
  return { ...loaded, group: loaded.value, members }
}

/** All members except for the owner, who can remove them or make one the new owner. */
export const useOtherMembers = (groupID: string) =>
  useLoaded(async () => {
    const group = await loadGroup(groupID)
    const members = group && (await loadMembers(group))
    return members?.filter(({ role }) => role === TYPES.MEMBER).reverse()
  })
