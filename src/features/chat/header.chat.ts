import { openPage } from '@/app/navigation/pageStack'
import { TYPES } from '@/chat/client/types'
import { useSignedIn } from '@/stores/signedIn'
import MoreIcon from '~icons/tabler/dots'
import SummaryIcon from '~icons/tabler/sparkles'
import type { ChatExtension } from './extensions'

const summaryPage = '/subPackages/TUI-Chat/newChat/components/aiSum/index'
const chatInfoPage = '/subPackages/TUI-Chat/chat-info'
const userCardPage = '/friend_packages/friend-list/user-basic/index'

export const chat: ChatExtension = {
  headerActions: [
    {
      name: 'AI总结',
      icon: SummaryIcon,
      place: 'end',
      order: 1,
      shows: ({ options, isMember }) => !!options.hasSummary && isMember,
      run: ({ type, isGroup, to, title }) =>
        openPage(summaryPage, {
          userCode: type === TYPES.C2C ? to : '',
          groupId: isGroup ? to : '',
          converType: type,
          name: title,
        }),
    },
    {
      name: '群聊信息',
      icon: MoreIcon,
      place: 'end',
      order: 2,
      for: 'group',
      shows: ({ isMember }) => isMember,
      run: ({ id, to }) =>
        openPage(chatInfoPage, { groupId: to, conversationID: id, userCode: useSignedIn().user?.userCode }),
    },
    {
      name: '名片',
      icon: MoreIcon,
      place: 'end',
      order: 2,
      for: 'person',
      shows: ({ isWritable, selecting }) => isWritable && !selecting,
      run: ({ to }) => openPage(userCardPage, { code: to }),
    },
  ],
}
