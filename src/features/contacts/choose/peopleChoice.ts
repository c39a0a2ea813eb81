import { computed, onUnmounted, shallowRef, watch } from 'vue'
import { addGroupUser } from '@/api/chat'
import { hideLoading, showLoading } from '@/app/toasts'
import { usePageState } from '@/app/navigation/pageState'
import { useAsyncAction } from '@/app/requests/asyncAction'
import { goBack, openPage, replacePage, stack, topPage, usePage } from '@/app/navigation/pageStack'
import { askChat } from '@/chat/askChat'
import { useRemarkNames } from '@/chat/remarkNames'
import { loadGroup, loadMembers } from '@/features/groups/group'

/** Someone found by a search or picked for a task; the pages that share the list say which fields they use. */
export type PickedUser = Record<string, unknown>

/** With what the pages on which people are chosen are opened. */
export interface ChoicePurpose {
  /** The chosen become members of this group. Without one they get a new to-do. */
  groupId?: string
  /** "true" when people are only looked for, to make friends with them. */
  friend?: string
  /** 1 when nobody can be taken out of the choice. */
  type?: string | number
}

/** The pages on which the choice is made. */
export const peopleChoicePaths = ['choose-person', 'choose-person-list', 'organization-users'].map(
  page => `/subPackages/upcoming/${page}`,
)
const newTodo = '/subPackages/upcoming/create-upcoming'

const groupInfo = '/subPackages/TUI-Chat/chat-info'
const groupPages = [groupInfo, '/tui_group_packages/group/all-user-list']

/** Back to where the group's members show, past the pages on which they were chosen. */
function returnToGroup(groupId: string) {
  const opener = stack.findLast(({ record }) => groupPages.includes(record.path))
  return opener ? goBack(topPage()!.position - opener.position) : replacePage(groupInfo, { groupId })
}

const text = (value: unknown) => (value ? String(value) : '')

/** Someone of a company's list, of its departments, or given by another page: their fields differ in name. */
const personOf = (user: PickedUser) => ({
  id: text(user.userCode ?? user.code),
  name: text(user.nickName ?? user.name),
  avatar: text(user.avatar),
})

/** The people chosen so far: the pages of a choice share them. Nothing before the first page since a reload. */
const chosen = shallowRef<PickedUser[]>()

export function usePeopleChoice({ groupId, friend, type }: ChoicePurpose) {
  const page = usePage()
  const { restored, persist } = usePageState<PickedUser[]>('chosen')
  const users = computed(() => chosen.value ?? [])
  chosen.value ??= restored
  watch(users, persist)
  const remarks = useRemarkNames()
  const purpose = friend === 'true' ? 'friend' : groupId ? 'group' : 'todo'

  const people = computed(() =>
    users.value.map(personOf).map(person => ({
      ...person,
      remark: remarks.value.get(person.id),
      stays: Number(type) === 1,
    })),
  )
  const codes = computed(() => new Set(people.value.map(({ id }) => id)))
  const choose = (people: PickedUser[]) => (chosen.value = people)
  // The choice ends with its pages, or whoever was left there would get the next to-do.
  onUnmounted(() => {
    if (!stack.some(({ record }) => peopleChoicePaths.includes(record.path))) choose([])
  })
  const remove = (code: string) => choose(users.value.filter(user => personOf(user).id !== code))

  /** Who belongs to the group already. */
  const members = shallowRef<ReadonlySet<string>>(new Set())
  async function findMembers(groupID: string) {
    const group = await loadGroup(groupID)
    const list = group && (await loadMembers(group))
    if (list) members.value = new Set(list.map(({ userID }) => userID))
  }
  // The first page shows nobody.
  if (purpose === 'group' && page?.record.path !== peopleChoicePaths[0]) void findMembers(groupId!)

  function tap(user: PickedUser) {
    const { id, name, avatar } = personOf(user)
    if (purpose === 'friend')
      return openPage('/friend_packages/friend-list/add-friend', { avatar, name, userCode: id })
    if (members.value.has(id)) return
    if (codes.value.has(id)) remove(id)
    else choose([...users.value, user])
  }

  async function addToGroup(groupID: string) {
    const userCodes = [...codes.value].filter(code => !members.value.has(code))
    if (userCodes.length) {
      void showLoading('正在处理')
      const answer = await askChat(client => client.addGroupMember({ groupID, userIDList: userCodes }))
      void hideLoading()
      if (!answer) return
      void addGroupUser({ groupId: groupID, userCodes })
      // The user has gone on meanwhile.
      if (page !== topPage()) return
      choose([])
    }
    await returnToGroup(groupID)
  }
  const { running, run: confirm } = useAsyncAction(() =>
    purpose === 'group' ? addToGroup(groupId!) : replacePage(newTodo, { people: users.value }),
  )

  return { purpose, people, codes, members, remarks, tap, remove, choose, confirm, running } as const
}

export const titles = { friend: '添加好友', group: '选择联系人', todo: '选择负责人' }
