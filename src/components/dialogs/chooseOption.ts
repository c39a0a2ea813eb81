import { showOver } from '@/app/overlay'
import OptionSheet from './OptionSheet.vue'

/** Lets the user choose one of a few texts from a sheet; nothing when they close it. */
export const chooseOption = <Option extends string>(options: readonly Option[], title?: string) =>
  new Promise<Option | undefined>(resolve =>
    showOver(OptionSheet, { options, title, onChoose: resolve, onVnodeUnmounted: () => resolve(undefined) }),
  )
