import { toast } from '@/app/toasts'
import { askChat } from '@/chat/askChat'
import type { Friend } from '@/chat/client/types'
import { maxRemarkLength } from '@/chat/remarkNames'
import { askText } from '@/components/dialogs/ask'

/** Asks for the user's own name of a friend. True when it was kept, which the notice `done` says. */
export async function changeRemark({ userID, remark }: Pick<Friend, 'userID' | 'remark'>, done: string) {
  const text = await askText('好友备注', remark, {
    placeholder: '请输入内容',
    maxlength: maxRemarkLength,
    run: typed => askChat(client => client.updateFriend({ userID, remark: typed.trim() })),
  })
  if (text !== undefined) toast(done)
  return text !== undefined
}
