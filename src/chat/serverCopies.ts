import { imMsgCallback } from '@/api/chat'
import { withRefusal } from '@/api/refusals'
import { randomId } from '@/platform/randomId'
import { localGet, localSave } from '@/platform/storage'

/** A copy that the company server has not confirmed yet. It waits on the phone, also when the app ends. */
interface WaitingCopy {
  id: string
  copy: unknown
  /** Milliseconds since the epoch. */
  since: number
}

const key = 'serverCopies'
const week = 7 * 24 * 3600_000
const firstPause = 5000
const longestPause = 5 * 60_000

const waiting = () => localGet<WaitingCopy[]>(key) ?? []

/** Tells the company server of an event in the chat, until it knows. */
export async function sendServerCopy(copy: unknown) {
  const entry = { id: randomId(), copy, since: Date.now() }
  localSave(key, [...waiting(), entry])
  if (await isSettled(entry)) forget(entry)
  else plan(firstPause)
}

/** Whether the server has the copy, or will never take it: the message is gone. */
async function isSettled({ copy }: WaitingCopy) {
  const { answer, refused } = await withRefusal(() => imMsgCallback(copy))
  return !!answer || refused
}

const forget = ({ id }: WaitingCopy) =>
  localSave(
    key,
    waiting().filter(entry => entry.id !== id),
  )

let timer: ReturnType<typeof setTimeout> | undefined
function plan(pause: number) {
  clearTimeout(timer)
  timer = setTimeout(() => void sendPendingCopies(pause), pause)
}

/** Sends what is still to be confirmed, the oldest first. After a failure it goes on later. */
export async function sendPendingCopies(pause = firstPause) {
  clearTimeout(timer)
  for (const entry of waiting()) {
    const isTooOld = Date.now() - entry.since > week
    if (!isTooOld && !(await isSettled(entry))) return plan(Math.min(2 * pause, longestPause))
    forget(entry)
  }
}
