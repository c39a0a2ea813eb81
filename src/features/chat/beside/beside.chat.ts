import type { ChatExtension } from '../extensions'
import TopMsgIcon from './TopMsgIcon.vue'
import TopMsgList from './TopMsgList.vue'

/** What the people of a chat have pinned stands beside it. */
export const chat: ChatExtension = {
  tabs: { topMsg: TopMsgList },
  layers: [TopMsgIcon],
}
