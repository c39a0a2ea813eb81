import { $t } from '@/app/notices'
import { askChat } from '@/chat/askChat'
import type { Friend } from '@/chat/client/types'
import { askText } from '@/components/dialogs/ask'

/** Asks for the user's own name of a friend. True when it was kept. */
export async function changeRemark({ userID, remark }: Pick<Friend, 'userID' | 'remark'>, done: string) {
  const text = await askText('好友备注', remark, { placeholder: '请输入内容' })
  if (text === undefined) return false
  const answer = await askChat(client => client.updateFriend({ userID, remark: text.trim() }))
  if (answer) $t(done)
  return !!answer
}
