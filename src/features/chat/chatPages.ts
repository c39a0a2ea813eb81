import { defineComponent, h } from 'vue'
import ChatScreen from './ChatScreen.vue'

/** Some controls belong to groups, others to a conversation of two. */
export type ChatSort = 'group' | 'person'

/** In what the chat pages differ. */
export interface ChatScreenOptions {
  /** Offers the summary that the AI writes of the conversation. */
  summary?: boolean
  /** Has the button "精简", which leaves the business notices out. */
  reducible?: boolean
  /** Pinned messages stand in a line under the tabs, not behind a floating button. */
  pinnedLine?: boolean
  /** Has the controls of one sort of conversation only. */
  only?: ChatSort
}

const page = (options: ChatScreenOptions) =>
  defineComponent({
    props: { conversationID: String, backGroupID: String },
    setup: props => () => h(ChatScreen, { ...props, options }),
  })

export const chatPages = {
  /** Any conversation; everything but the conversation list opens this one. */
  general: page({ reducible: true }),
  group: page({ summary: true, pinnedLine: true }),
  person: page({ summary: true }),
  groupOnly: page({ reducible: true, only: 'group' }),
  personOnly: page({ reducible: true, only: 'person' }),
}
