import { defineComponent, h } from 'vue'
import ChatScreen from './ChatScreen.vue'
import type { ChatScreenOptions } from './chatContext'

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
