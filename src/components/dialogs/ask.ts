import { showOverlay } from '@/app/navigation/overlay'
import Question from './Question.vue'

interface DialogOptions {
  title?: string
  yes?: string
  /** Text of the button to cancel. An empty text hides the button. */
  no?: string
  /** Makes the button to confirm red. */
  danger?: boolean
  /** Loads the changed list before the dialog closes: if its rows moved later, the next tap could hit the wrong one. */
  reload?: () => Promise<unknown>
}

/** Returns the result of the last `run` after the dialog has closed, also if the user closes it during `run`. */
const openDialog = <Answer>(props: object, run: (text: string) => Promise<Answer | undefined>) =>
  new Promise<Answer | undefined>(resolve => {
    let latestRun: Promise<Answer | undefined> | undefined
    showOverlay(Question, {
      ...props,
      async run(text: string) {
        latestRun = run(text).catch(error => void console.error(error))
        return (await latestRun) !== undefined
      },
      onVnodeUnmounted: () => void Promise.resolve(latestRun).then(resolve),
    })
  })

/**
 * Asks the user for a confirmation. With `run`, the dialog shows the progress of the operation. It stays open if `run`
 * returns nothing, unless the server has refused the request. Returns whether the user agreed and the operation
 * succeeded. Going back cancels.
 *
 *     if (await ask('确定删除吗？', { run: () => delProject(id), reload: list.reload })) toast('删除成功')
 */
export const ask = async (
  content: string,
  { run = () => true, ...options }: DialogOptions & { run?: () => unknown } = {},
) =>
  (await openDialog({ content, yes: '确定', ...options }, async () => ((await run()) ? true : undefined))) ??
  false

/** Asks for a line of text. `undefined` if the user cancels. The dialog stays open if `run` returns nothing. */
export const askText = (
  title: string,
  start = '',
  {
    run = () => true,
    ...options
  }: DialogOptions & {
    placeholder?: string
    maxlength?: number
    run?: (text: string) => unknown
    /** Called with each change, for callers that keep the text after a cancel. */
    onTyped?: (text: string) => void
  } = {},
) => openDialog({ title, start, ...options }, async text => ((await run(text)) ? text : undefined))
