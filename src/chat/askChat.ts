import { timErrorForamt } from '@/app/notices'
import type { Answer, ChatClient } from './client/types'
import { askClient } from './current'

/** Asks the chat service something. Yields the answer, or nothing after a refusal that the user was told of. */
export async function askChat<Data>(question: (client: ChatClient) => Promise<Answer<Data>>) {
  try {
    return await askClient(question)
  } catch (error) {
    timErrorForamt(error)
  }
}
