import VideoIcon from '~icons/tabler/video'
import PhoneIcon from '~icons/tabler/phone'
import { openPage } from '@/app/navigation/pageStack'
import type { ChatExtension } from '@/features/chat/extensions'
import type { InputTool } from '@/features/chat/input/inputContext'
import { useSignedIn } from '@/stores/signedIn'
import { callPeople, canCall } from './callKit'

/** In a group, the user first chooses whom to call. */
const callTool = (isVideo: boolean): Pick<InputTool, 'shows' | 'run'> => ({
  shows: ({ to }) => canCall && to !== useSignedIn().user?.userCode,
  run({ chat: { isGroup, to, conversation, members } }) {
    if (!isGroup) return callPeople({ userIDs: [to], isVideo })
    const memberCount = conversation?.groupProfile?.memberCount ?? members.length
    return openPage('/subPackages/TUI-Chat/call-user-list/index', {
      groupID: to,
      type: isVideo ? '2' : '1',
      memberCount,
    })
  },
})

export const chat: ChatExtension = {
  tools: [
    { name: '语音通话', icon: PhoneIcon, order: 65, ...callTool(false) },
    { name: '视频通话', icon: VideoIcon, order: 85, ...callTool(true) },
  ],
}
