import { wait } from '@/app/timing'
import { TYPES } from '@/chat/client/types'
import { chatClient } from '@/chat/currentClient'
import { sendToChat, retryWhenConnected } from '@/chat/sending'
import { useSignedIn } from '@/stores/signedIn'
import { isClass, typePath, type AnyArticle } from './articles'

/** What the chat's card of a shared article holds. */
function cardOf(info: AnyArticle) {
  const { title, firstType, firstTypeLable, nextType, nextTypeLable, typeName, typeId } = info
  const { scope, surfacePlot, senderName, tab } = info
  return {
    ...(isClass(info) ? { universityId: info.universityId } : { id: info.repositoryId }),
    title,
    firstType,
    firstTypeLable,
    nextType,
    nextTypeLable,
    typeName: typeName && typePath(info),
    typeId,
    scope,
    surfacePlot,
    senderName,
    tab,
  }
}

/** Sends colleagues the card of an article, one after the other. Tells of each, in turn, whether it was accepted. */
export function sendMsg(info: AnyArticle, userCodes: readonly string[]) {
  const store = useSignedIn()
  const { token } = store
  const payload = { data: JSON.stringify(cardOf(info)), description: 'articleShare', extension: '' }
  return userCodes.map(async (to, place) => {
    await wait(200 * place)
    // Nothing goes out in the name of the next user.
    if (store.token !== token) return true
    try {
      const client = await chatClient()
      const card = client.createCustomMessage({ to, conversationType: TYPES.C2C, payload })
      await retryWhenConnected(() => sendToChat(card))
      return true
    } catch (error) {
      console.error('share', to, error)
      return false
    }
  })
}
