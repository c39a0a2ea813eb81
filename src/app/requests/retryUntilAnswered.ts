import { sessionRecord } from '@/api/currentSession'
import { withRefusal } from '@/api/refusals'
import { wait } from '../timing'

/** Asks the server again until it answers or refuses, as long as the same user is signed in. */
export async function retryUntilAnswered<Answer>(ask: () => Promise<Answer>) {
  const userId = () => sessionRecord.value?.user.userId
  const user = userId()
  while (userId() === user) {
    const { answer, refused } = await withRefusal(ask)
    if (answer || refused) return answer
    await wait(5000)
  }
}
