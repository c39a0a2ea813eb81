import { showOver } from '@/app/overlay'
import OptionQuestion from './OptionQuestion.vue'

/** Lets the user choose one of a few texts from a sheet; nothing when they close it. */
export const chooseOption = <Option extends string>(options: readonly Option[], title?: string) =>
  new Promise<Option | undefined>(resolve =>
    showOver(OptionQuestion, {
      options,
      title,
      onChoose: resolve,
      onVnodeUnmounted: () => resolve(undefined),
    }),
  )
