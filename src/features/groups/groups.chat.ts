import { addGroupUser, getGroupId } from '@/api/chat'
import { hideLoading, showLoading, toast } from '@/app/toasts'
import { goBack, topPage } from '@/app/navigation/pageStack'
import { wait } from '@/app/timing'
import { askChat } from '@/chat/askChat'
import { ask } from '@/components/dialogs/ask'
import type { ChatExtension } from '@/features/chat/extensions'
import type { ChatContext } from '@/features/chat/chatContext'
import { useSignedIn } from '@/stores/signedIn'
import DissolveIcon from '~icons/tabler/users-minus'
import CreateIcon from '~icons/tabler/users-plus'
import QuitIcon from '~icons/tabler/logout'
import { dissolve, quit } from './leaveGroup'

const shows = ({ isWritable, selecting }: ChatContext) => isWritable && !selecting
const isMine = ({ conversation }: ChatContext) =>
  conversation?.groupProfile?.ownerID === useSignedIn().user?.userCode

async function createWith({ to, conversation }: ChatContext) {
  const page = topPage()
  void showLoading()
  const groupID = (await getGroupId().finally(hideLoading))?.data
  // The user may have left the chat.
  if (!groupID || page !== topPage()) return
  const nick = conversation?.userProfile?.nick ?? ''
  const name = `${nick},${useSignedIn().user?.nickName}...群聊`
  // The id was requested before, so a retry doesn't create a second group.
  const create = () => askChat(client => client.createGroup({ groupID, name, memberList: [{ userID: to }] }))
  if (!(await ask(`是否与${nick}快速建群聊`, { title: '快速创建群聊', run: create }))) return
  void addGroupUser({ groupId: groupID, userCodes: [to] })
  await wait(500)
  if (page === topPage()) await goBack()
}

export const chat: ChatExtension = {
  headerActions: [
    {
      name: '解散群聊',
      icon: DissolveIcon,
      place: 'before',
      for: 'group',
      shows,
      run: chat =>
        isMine(chat)
          ? ask('快速解散群聊', {
              title: '群聊操作',
              yes: '解散',
              danger: true,
              run: () => dissolve(chat.to),
            })
          : toast('您不是群主不能解散该群~'),
    },
    {
      name: '退出群聊',
      icon: QuitIcon,
      place: 'after',
      for: 'group',
      shows,
      run: chat =>
        isMine(chat)
          ? toast('请先转让群主~')
          : ask('快速退出群聊', {
              title: '群聊操作',
              yes: '退出',
              danger: true,
              run: () => quit(chat.to),
            }),
    },
    {
      name: '快速创建群聊',
      icon: CreateIcon,
      place: 'after',
      for: 'person',
      shows,
      run: createWith,
    },
  ],
}
