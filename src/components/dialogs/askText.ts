import { showOver } from '@/app/overlay'
import TextDialog from './TextDialog.vue'

/** Asks for one line of text; nothing when the user cancels. */
export const askText = (title: string, start = '', placeholder?: string) =>
  new Promise<string | undefined>(resolve =>
    showOver(TextDialog, {
      title,
      start,
      placeholder,
      onConfirm: resolve,
      onVnodeUnmounted: () => resolve(undefined),
    }),
  )
