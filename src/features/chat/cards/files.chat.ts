import type { ChatExtension } from '../extensions'

/** Files of the cloud drive, and those that several people edit. */
export const chat: ChatExtension = {
  cards: {
    yunPan: {},
    public: { label: '[云盘分享]', isReduced: true },
    onlineEditFile: { label: '[rora]', isReduced: true },
    newTipOnlineEditFile: {},
  },
}
