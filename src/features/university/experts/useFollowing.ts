import type { Expert } from '@/api/records/university'
import { expertCancelFollowApi, expertFollowApi } from '@/api/university'
import { useAsyncAction } from '@/app/requests/asyncAction'
import { ask } from '@/components/dialogs/ask'
import { useSignedIn } from '@/stores/signedIn'

/**
 * Returns a function that follows an expert or, after confirmation, unfollows them. `changed` gets the updated
 * expert.
 */
export function useFollowing(changed: (expert: Expert) => unknown) {
  return useAsyncAction(async (expert: Expert) => {
    const form = { userId: useSignedIn().user!.userId, beFollowedUserId: expert.userId }
    const isConcern = expert.isConcern ? 0 : 1
    const followedCount = expert.followedCount + (isConcern ? 1 : -1)
    const run = async () => {
      const answer = await (isConcern ? expertFollowApi : expertCancelFollowApi)(form)
      if (answer) await changed({ ...expert, isConcern, followedCount })
      return answer
    }
    if (isConcern) return run()
    await ask('确定取消关注该专家吗？', { yes: '取消关注', no: '不取消', run })
  }).run
}
