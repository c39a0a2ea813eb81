import type { ChatExtension } from '../extensions'
import PinnedFile from './PinnedFile.vue'
import PinnedList from './PinnedList.vue'

/** What the people of a chat have pinned stands beside it. */
export const chat: ChatExtension = {
  tabs: { topMsg: PinnedList },
  overlays: [PinnedFile],
}
