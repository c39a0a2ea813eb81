import type { ChatExtension } from '../extensions'
import PinnedFile from './PinnedFile.vue'
import PinnedList from './PinnedList.vue'

/** Adds a tab with pinned messages, and a button for a pinned file. */
export const chat: ChatExtension = {
  tabs: { topMsg: PinnedList },
  overlays: [PinnedFile],
}
