import { withRefusal } from '@/api/refusals'
import { toast } from '@/app/toasts'

/**
 * Sends a change, and shows a message if it succeeds. Returns whether the dialog can close: also if the server
 * refuses the change, since a retry wouldn't help.
 */
export async function submitFromDialog(change: () => Promise<unknown>, successMessage = '操作成功') {
  const { answer, refused } = await withRefusal(change)
  if (answer) toast(successMessage)
  return !!answer || refused
}
