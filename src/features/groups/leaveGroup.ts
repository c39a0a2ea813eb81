import { delGroup, delGroupUser, dissolveGroup } from '@/api/chat'
import { toast } from '@/app/toasts'
import { entryPage, relaunch } from '@/app/navigation/pageStack'
import { wait } from '@/app/timing'
import { askChat } from '@/chat/askChat'
import { useSignedIn } from '@/stores/signedIn'

/** Closes all pages, since one of them may show the chat of this group. */
async function goHome(text: string) {
  toast(text)
  await wait(1000)
  await relaunch(entryPage)
}

/** Removes the user from the group. Returns whether that succeeded. */
export async function quit(groupId: string) {
  if (!(await askChat(client => client.quitGroup(groupId)))) return false
  void delGroupUser({ groupId, userCodes: [useSignedIn().user!.userCode] })
  void goHome('退出成功~')
  return true
}

/** Dissolves the group for everyone. Returns whether that succeeded. */
export async function dissolve(groupId: string) {
  if (!(await dissolveGroup(groupId))) return false
  void delGroup(groupId)
  void goHome('解散成功')
  return true
}
