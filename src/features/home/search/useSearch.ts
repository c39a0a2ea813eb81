import { computed, shallowRef, watch, type Ref } from 'vue'
import { searchUser } from '@/api/people'
import type { FoundUser } from '@/api/records/people'
import { throttle } from '@/app/timing'
import type { Group } from '@/chat/client/types'
import { chatClient } from '@/chat/currentClient'
import { useOrganizationStore } from '@/stores/organization'
import { mergeUsers, matchingGroups, matchingUsers } from './searchMatches'

/** Finds colleagues and friends, and people from other companies by their phone number. */
export function useUserSearch(text: Ref<string>) {
  const found = shallowRef<{ number: string; users: FoundUser[] }>({ number: '', users: [] })
  const findByPhoneNumber = throttle(async (number: string) => {
    const answer = await searchUser({ phoneNumber: number })
    if (answer && number === text.value) found.value = { number, users: answer.data ?? [] }
  }, 300)
  watch(text, number => /^\d/.test(number) && findByPhoneNumber(number), { immediate: true })

  const users = computed(() =>
    mergeUsers(found.value.users, found.value.number, useOrganizationStore().candidates),
  )
  return computed(() => matchingUsers(users.value, text.value))
}

export function useGroupSearch(text: Ref<string>) {
  const groups = shallowRef<Group[]>([])
  const load = () =>
    chatClient()
      .then(client => client.getGroupList())
      .then(({ data }) => (groups.value = data.groupList))
      .catch(() => {})
  void load()
  return { found: computed(() => matchingGroups(groups.value, text.value)), load }
}
