import { imMsgCallback } from '@/api/chat'
import { withRefusal } from '@/api/refusals'
import { randomId } from '@/platform/randomId'
import { localGet, localSave } from '@/platform/storage'

/** Copy of a chat event that the company server hasn't confirmed yet. Stored on the phone until then. */
interface PendingCopy {
  id: string
  copy: unknown
  /** Ms since 1970. */
  since: number
}

const key = 'serverCopies'
const week = 7 * 24 * 3600_000
const firstRetryDelay = 5000
const maxRetryDelay = 5 * 60_000

const pendingCopies = () => localGet<PendingCopy[]>(key) ?? []

/** Reports a chat event to the company server. Retries for up to a week, unless the server refuses it. */
export async function sendServerCopy(copy: unknown) {
  const entry = { id: randomId(), copy, since: Date.now() }
  localSave(key, [...pendingCopies(), entry])
  if (await isSettled(entry)) removePending(entry)
  else scheduleRetry(firstRetryDelay)
}

/** Sends a chat event. Returns whether the server has accepted or refused it: then it isn't sent again. */
async function isSettled({ copy }: PendingCopy) {
  const { answer, refused } = await withRefusal(() => imMsgCallback(copy))
  return !!answer || refused
}

const removePending = ({ id }: PendingCopy) =>
  localSave(
    key,
    pendingCopies().filter(entry => entry.id !== id),
  )

let timer: ReturnType<typeof setTimeout> | undefined
function scheduleRetry(pause: number) {
  clearTimeout(timer)
  timer = setTimeout(() => void sendPendingCopies(pause), pause)
}

/** Sends all pending copies of chat events, oldest first. After a failure, tries again later. */
export async function sendPendingCopies(pause = firstRetryDelay) {
  clearTimeout(timer)
  for (const entry of pendingCopies()) {
    const isTooOld = Date.now() - entry.since > week
    if (!isTooOld && !(await isSettled(entry))) return scheduleRetry(Math.min(2 * pause, maxRetryDelay))
    removePending(entry)
  }
}
