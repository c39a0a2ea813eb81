import { localGet, localSave } from '@/platform/storage'
import { useSignedIn } from '@/stores/signedIn'
import { CODE, TYPES, type ChatFailure, type CustomMessagePayload } from './client/types'
import { sendToChat, showSendFailure } from './sending'
import { chatClient } from './currentClient'

/**
 * A business notice that some people still have to get. Phones sent them in earlier versions, and may still have some
 * that wait for a line; now the server does it.
 */
interface WaitingNotice {
  id: string
  from?: string
  /** Chat accounts. */
  receivers: string[]
  payload: CustomMessagePayload
}

const key = 'notices'
let waiting = localGet<WaitingNotice[]>(key) ?? []

function hold(notices: WaitingNotice[]) {
  waiting = notices
  localSave(key, waiting)
}

let sending = false

export async function sendPendingNotices() {
  if (sending) return
  sending = true
  // One after the other: a whole company at once would stop the phone.
  while (await sendNext());
  sending = false
}

/** Yields whether to go on: there may be no line, or nothing left to send. */
async function sendNext() {
  // The next user of the phone does not speak for the one before.
  const from = useSignedIn().user?.userCode
  const [notice] = waiting.filter(notice => notice.from === from && notice.receivers.length)
  if (!notice) return hold([])
  const { id, receivers, payload } = notice
  const [to] = receivers
  try {
    const client = await chatClient()
    const message = { to, conversationType: TYPES.C2C, payload, needReadReceipt: true }
    // The service takes an id once: nobody is told twice when only the answer was lost.
    await sendToChat({ ...client.createCustomMessage(message), ID: `${id}-${receivers.length}` })
  } catch (failure) {
    const { code } = failure as ChatFailure
    if (code === CODE.NO_LINE || code === CODE.CLOSED) return false
    showSendFailure(failure)
  }
  hold(waiting.map(each => (each === notice ? { ...each, receivers: receivers.slice(1) } : each)))
  return true
}
