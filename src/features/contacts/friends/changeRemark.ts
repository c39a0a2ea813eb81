import { toast } from '@/app/toasts'
import { askChat } from '@/chat/askChat'
import type { Friend } from '@/chat/client/types'
import { maxRemarkLength } from '@/chat/remarkNames'
import { askText } from '@/components/dialogs/ask'

/** Asks for the user's own name for a friend. If it is saved, shows the toast `done` and returns true. */
export async function changeRemark({ userID, remark }: Pick<Friend, 'userID' | 'remark'>, done: string) {
  const text = await askText('好友备注', remark, {
    placeholder: '请输入内容',
    maxlength: maxRemarkLength,
    run: typed => askChat(client => client.updateFriend({ userID, remark: typed.trim() })),
  })
  if (text !== undefined) toast(done)
  return text !== undefined
}
