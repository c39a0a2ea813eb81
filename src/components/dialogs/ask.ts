import { showOverlay } from '@/app/navigation/overlay'
import Question from './Question.vue'

interface Words {
  title?: string
  yes?: string
  /** Empty when there is nothing to decide. */
  no?: string
  /** Marks what can't be taken back. */
  danger?: boolean
}

/** Yields the last answer once the dialog is gone; what still runs when the user closes it counts too. */
const open = <Answer>(words: object, run: (text: string) => Promise<Answer | undefined>) =>
  new Promise<Answer | undefined>(resolve => {
    let last: Promise<Answer | undefined> | undefined
    showOverlay(Question, {
      ...words,
      async run(text: string) {
        last = run(text).catch(error => void console.error(error))
        return (await last) !== undefined
      },
      onVnodeUnmounted: () => void Promise.resolve(last).then(resolve),
    })
  })

/**
 * Asks the user before something is done, and with `run` does it: the dialog shows that it is under way, and stays
 * open when `run` yields nothing. True when the user agreed and it went well. The back action answers no.
 *
 *     if (await ask('确定领取吗？', { run: () => collecting(customerId) })) void list.reload()
 */
export const ask = async (
  content: string,
  { run = () => true, ...words }: Words & { run?: () => unknown } = {},
) => (await open({ content, yes: '确定', ...words }, async () => ((await run()) ? true : undefined))) ?? false

/** Asks for one line of text; nothing when the user cancels. With `run` as above, which gets the text. */
export const askText = (
  title: string,
  start = '',
  {
    run = () => true,
    ...words
  }: Words & {
    placeholder?: string
    maxlength?: number
    run?: (text: string) => unknown
    /** Hears each change of the text, for those who keep it after a cancel. */
    onTyped?: (text: string) => void
  } = {},
) => open({ title, start, ...words }, async text => ((await run(text)) ? text : undefined))
