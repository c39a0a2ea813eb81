import { showOverlay } from '@/app/navigation/overlay'
import OptionQuestion from './OptionQuestion.vue'

/** Lets the user choose one of a few texts from a sheet. `undefined` if they close it. `danger` is shown in red. */
export const chooseOption = <Option extends string>(
  options: readonly Option[],
  { title, danger }: { title?: string; danger?: Option } = {},
) =>
  new Promise<Option | undefined>(resolve =>
    showOverlay(OptionQuestion, {
      options,
      title,
      danger,
      onChoose: resolve,
      onVnodeUnmounted: () => resolve(undefined),
    }),
  )
