import { localGet, localSave } from '@/platform/storage'
import { useSignedIn } from '@/stores/signedIn'
import { CODE, TYPES, type ChatFailure, type CustomMessagePayload } from './client/types'
import { sendToChat, showSendFailure } from './sending'
import { chatClient } from './currentClient'

/** A business notice that an earlier version of the app has not sent to all receivers. Now the server sends these. */
interface PendingNotice {
  id: string
  from?: string
  /** Chat accounts. */
  receivers: string[]
  payload: CustomMessagePayload
}

const key = 'notices'
let pendingNotices = localGet<PendingNotice[]>(key) ?? []

function setPending(notices: PendingNotice[]) {
  pendingNotices = notices
  localSave(key, pendingNotices)
}

let isSending = false

export async function sendPendingNotices() {
  if (isSending) return
  isSending = true
  // One at a time: sending to a whole company at once would freeze the phone.
  while (await sendNext());
  isSending = false
}

/** Notifies the next receiver. Returns whether to continue. */
async function sendNext() {
  // Notices of other users are dropped.
  const from = useSignedIn().user?.userCode
  const [notice] = pendingNotices.filter(notice => notice.from === from && notice.receivers.length)
  if (!notice) return setPending([])
  const { id, receivers, payload } = notice
  const [to] = receivers
  try {
    const client = await chatClient()
    const message = { to, conversationType: TYPES.C2C, payload, needReadReceipt: true }
    // The service accepts each id once, so nobody is notified twice after a lost response.
    await sendToChat({ ...client.createCustomMessage(message), ID: `${id}-${receivers.length}` })
  } catch (failure) {
    const { code } = failure as ChatFailure
    if (code === CODE.NO_LINE || code === CODE.CLOSED) return false
    showSendFailure(failure)
  }
  setPending(
    pendingNotices.map(each => (each === notice ? { ...each, receivers: receivers.slice(1) } : each)),
  )
  return true
}
