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
  const { run } = useAsyncAction(async (expert: Expert) => {
    const form = { userId: useSignedIn().user!.userId, beFollowedUserId: expert.userId }
    const isDone = expert.isConcern
      ? await ask('确定取消关注该专家吗？', {
          yes: '取消关注',
          no: '不取消',
          run: () => expertCancelFollowApi(form),
        })
      : await expertFollowApi(form)
    if (!isDone) return
    const isConcern = expert.isConcern ? 0 : 1
    const followedCount = expert.followedCount + (isConcern ? 1 : -1)
    await changed({ ...expert, isConcern, followedCount })
  })
  return run
}
