import { defineComponent, h } from 'vue'
import ChatScreen from './ChatScreen.vue'

/** In what the chat pages differ. */
export interface ChatScreenOptions {
  /** Offers the summary that the AI writes of the conversation. */
  summary?: boolean
  /** Has the button "精简", which leaves the business notices out. */
  reducible?: boolean
  /** Pinned messages stand in a line under the tabs, not behind a floating button. */
  pinnedLine?: boolean
}

const page = (options: ChatScreenOptions) =>
  defineComponent({
    props: { conversationID: String, backGroupID: String },
    setup: props => () => h(ChatScreen, { ...props, options }),
  })

const classic = page({ reducible: true })

export const chatPages = {
  /** Any conversation; everything but the conversation list opens this one. */
  general: classic,
  group: page({ summary: true, pinnedLine: true }),
  person: page({ summary: true }),
  groupOnly: classic,
  personOnly: classic,
}
