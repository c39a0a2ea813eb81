import { delGroup, delGroupUser, dissolveGroup } from '@/api/chat'
import { toast } from '@/app/toasts'
import { entryPage, relaunch } from '@/app/navigation/pageStack'
import { wait } from '@/app/timing'
import { askChat } from '@/chat/askChat'
import { useSignedIn } from '@/stores/signedIn'

/** Every page goes: one of them may show the chat of the group that is gone. */
async function goHome(text: string) {
  toast(text)
  await wait(1000)
  await relaunch(entryPage)
}

/** Takes the user out of the group. Yields whether they are. */
export async function quit(groupId: string) {
  if (!(await askChat(client => client.quitGroup(groupId)))) return false
  void delGroupUser({ groupId, userCodes: [useSignedIn().user!.userCode] })
  void goHome('退出成功~')
  return true
}

/** Ends the group for everybody. Yields whether it has ended. */
export async function dissolve(groupId: string) {
  if (!(await dissolveGroup(groupId))) return false
  void delGroup(groupId)
  void goHome('解散成功')
  return true
}
