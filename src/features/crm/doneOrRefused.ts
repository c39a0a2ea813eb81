import { withRefusal } from '@/api/refusals'
import { toast } from '@/app/toasts'

/**
 * For the `run` of a question. A refusal ends it too: what it was about has changed, and has to be loaded anew.
 *
 *     if (await ask('确定领取吗？', { run: () => doneOrRefused(() => collecting(customerId)) })) await list.reload()
 */
export async function doneOrRefused(change: () => Promise<unknown>, done = '操作成功') {
  const { answer, refused } = await withRefusal(change)
  if (answer) toast(done)
  return !!answer || refused
}
