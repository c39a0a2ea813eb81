import { sessionRecord } from '@/api/currentSession'
import { withRefusal } from '@/api/refusals'
import { wait } from '../timing'

/** Repeats a request until the server answers or refuses it, as long as the same user is signed in. */
export async function retryUntilAnswered<Answer>(ask: () => Promise<Answer>) {
  const currentUserId = () => sessionRecord.value?.user.userId
  const userId = currentUserId()
  while (currentUserId() === userId) {
    const { answer, refused } = await withRefusal(ask)
    if (answer || refused) return answer
    await wait(5000)
  }
}
