import { computed, onUnmounted, shallowRef, watch } from 'vue'
import { addGroupUser } from '@/api/chat'
import { hideLoading, showLoading } from '@/app/toasts'
import { usePageState } from '@/app/navigation/pageState'
import { useAsyncAction } from '@/app/requests/asyncAction'
import { goBack, openPage, replacePage, stack, topPage, usePage } from '@/app/navigation/pageStack'
import { askChat } from '@/chat/askChat'
import { useRemarkNames } from '@/chat/remarkNames'
import { loadGroup, loadMembers } from '@/features/groups/group'

/** A person from a search or another page. The available fields depend on where they come from. */
export type PickedUser = Record<string, unknown>

/** Props of the pages on which people are chosen. */
export interface ChoicePurpose {
  /** The chosen people are added to this group. Without `groupId` and `friend`, they receive a new to-do. */
  groupId?: string
  /** "true": the user is looking for new friends. */
  friend?: string
  /** 1: the list of chosen people has no remove buttons. */
  type?: string | number
}

export const peopleChoicePaths = ['choose-person', 'choose-person-list', 'organization-users'].map(
  page => `/subPackages/upcoming/${page}`,
)
const newTodoPage = '/subPackages/upcoming/create-upcoming'

const groupInfoPage = '/subPackages/TUI-Chat/chat-info'
const groupPages = [groupInfoPage, '/tui_group_packages/group/all-user-list']

/** Returns to the page with the group's members, past the pages on which people were chosen. */
function returnToGroup(groupId: string) {
  const opener = stack.findLast(({ record }) => groupPages.includes(record.path))
  return opener ? goBack(topPage()!.position - opener.position) : replacePage(groupInfoPage, { groupId })
}

const toText = (value: unknown) => (value ? String(value) : '')

/** People from the server's lists and from the organization have different field names. */
const toPerson = (user: PickedUser) => ({
  id: toText(user.userCode ?? user.code),
  name: toText(user.nickName ?? user.name),
  avatar: toText(user.avatar),
})

/** The people chosen so far, shared by all pages of a choice. Undefined after a reload, until a page restores them. */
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
    users.value.map(toPerson).map(person => ({
      ...person,
      remark: remarks.value.get(person.id),
      isLocked: Number(type) === 1,
    })),
  )
  const codes = computed(() => new Set(people.value.map(({ id }) => id)))
  const choose = (people: PickedUser[]) => (chosen.value = people)
  // Clears the choice when its last page closes. Otherwise these people would receive the next to-do.
  onUnmounted(() => {
    if (!stack.some(({ record }) => peopleChoicePaths.includes(record.path))) choose([])
  })
  const remove = (code: string) => choose(users.value.filter(user => toPerson(user).id !== code))

  /** Chat accounts of the people who are already in the group. */
  const members = shallowRef<ReadonlySet<string>>(new Set())
  async function loadMemberCodes(groupID: string) {
    const group = await loadGroup(groupID)
    const list = group && (await loadMembers(group))
    if (list) members.value = new Set(list.map(({ userID }) => userID))
  }
  // The page "choose-person" has no list of people, so it doesn't need the group's members.
  if (purpose === 'group' && page?.record.path !== peopleChoicePaths[0]) void loadMemberCodes(groupId!)

  function tap(user: PickedUser) {
    const { id, name, avatar } = toPerson(user)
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
      // The user may have left the page.
      if (page !== topPage()) return
      choose([])
    }
    await returnToGroup(groupID)
  }
  const { running, run: confirm } = useAsyncAction(() =>
    purpose === 'group' ? addToGroup(groupId!) : replacePage(newTodoPage, { people: users.value }),
  )

  return { purpose, people, codes, members, remarks, tap, remove, choose, confirm, running } as const
}

export const choiceTitles = { friend: '添加好友', group: '选择联系人', todo: '选择负责人' }
