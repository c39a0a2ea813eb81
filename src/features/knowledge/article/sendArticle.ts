import { wait } from '@/app/timing'
import { TYPES } from '@/chat/client/types'
import { chatClient } from '@/chat/currentClient'
import { sendToChat, retryWhenConnected } from '@/chat/sending'
import { useSignedIn } from '@/stores/signedIn'
import { isClass, typePath, type AnyArticle } from './articles'

function toCardData(info: AnyArticle) {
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

/** Sends the card of an article to colleagues, 200 ms apart. Each promise tells whether a card was accepted. */
export function sendArticle(info: AnyArticle, userCodes: readonly string[]) {
  const store = useSignedIn()
  const { token } = store
  const payload = { data: JSON.stringify(toCardData(info)), description: 'articleShare', extension: '' }
  return userCodes.map(async (to, index) => {
    await wait(200 * index)
    // If somebody else has signed in, nothing is sent in their name.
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
