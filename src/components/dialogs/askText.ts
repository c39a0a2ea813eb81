import { showOver } from '@/app/overlay'
import TextDialog from './TextDialog.vue'

/** Asks for one line of text; nothing when the user cancels. */
export const askText = (title: string, start = '') =>
  new Promise<string | undefined>(resolve =>
    showOver(TextDialog, { title, start, onConfirm: resolve, onVnodeUnmounted: () => resolve(undefined) }),
  )
