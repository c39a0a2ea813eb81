import { defineComponent, h } from 'vue'
import ChatScreen from './ChatScreen.vue'
import type { ChatScreenOptions } from './chatContext'

const page = (options: ChatScreenOptions) =>
  defineComponent({
    props: { conversationID: String, backGroupID: String },
    setup: props => () => h(ChatScreen, { ...props, options }),
  })

export const chatPages = {
  /** For any conversation. Only the conversation list opens `group` and `person` instead. */
  general: page({ canHideNotices: true }),
  group: page({ hasSummary: true, showPinnedLine: true }),
  person: page({ hasSummary: true }),
  groupOnly: page({ canHideNotices: true, onlyKind: 'group' }),
  personOnly: page({ canHideNotices: true, onlyKind: 'person' }),
}
