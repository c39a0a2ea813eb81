import { refusalListener } from '@/api/refusals'
import { showChatError } from '@/app/toasts'
import { CODE, type Answer, type ChatClient, type ChatFailure } from './client/types'
import { askClient } from './currentClient'

/** Sends a request to the chat service. If that fails, shows a toast and returns undefined. */
export async function askChat<Data>(question: (client: ChatClient) => Promise<Answer<Data>>) {
  const refused = refusalListener()
  try {
    return await askClient(question)
  } catch (error) {
    const { code } = error as ChatFailure
    if (code === CODE.NOT_ALLOWED || code === CODE.NOT_FOUND) refused?.()
    showChatError(error)
  }
}
