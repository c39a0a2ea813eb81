import { TYPES, type ChatMessage } from '@/chat/client/types'

/** How the list shows a message. */
export interface RowState {
  /** Whether the time is shown above the message (groups only). */
  isShowTime?: boolean
  /** Whether this is the first of successive messages by one sender. Only this one shows the avatar. */
  startsRun?: boolean
  isDeleted?: boolean
  /** Whether the message is selected. */
  check?: boolean
  isMore?: boolean
}

export type LoadedMessage = ChatMessage & RowState

const compareMessages = (a: ChatMessage, b: ChatMessage) => a.time - b.time || a.sequence - b.sequence

const timeBudget = 60
const maxRunGap = 300
/** Whether a message is shown without an avatar. The next one by the same sender needs one. */
const interruptsRun = ({ type, isRevoked, payload }: ChatMessage) =>
  type === TYPES.GROUP_TIP ||
  isRevoked ||
  (type === TYPES.CUSTOM && 'description' in payload && payload.description === 'customMsgZ')

/**
 * Determines which messages show a time, and which an avatar. Both stay once they are shown, so inserting older
 * messages doesn't change other rows. If a message is deleted, the next one shows them.
 */
function updateRowState(list: LoadedMessage[]) {
  let lastShownTime: number | undefined
  let budget = timeBudget
  let previous: LoadedMessage | undefined
  return list.map(message => {
    if (message.isDeleted) return message
    const gap = message.time - (lastShownTime ?? message.time)
    const isShowTime = message.isShowTime || lastShownTime === undefined || gap > budget
    if (isShowTime) {
      lastShownTime = message.time
      budget = timeBudget
    } else budget -= gap
    const startsRun =
      message.startsRun ||
      !previous ||
      previous.from !== message.from ||
      interruptsRun(previous) ||
      message.time - previous.time > maxRunGap ||
      (message.conversationType === TYPES.GROUP && isShowTime)
    previous = message
    return isShowTime === message.isShowTime && startsRun === message.startsRun
      ? message
      : { check: false, isMore: false, ...message, isShowTime, startsRun }
  })
}

/** Adds messages that are not loaded yet, and sorts them, oldest first. */
export function withMessages(loaded: LoadedMessage[], added: ChatMessage[]) {
  const newMessages = new Map(added.map(message => [message.ID, message]))
  for (const { ID } of loaded) newMessages.delete(ID)
  if (!newMessages.size) return loaded
  const sorted = [...newMessages.values()].sort(compareMessages)
  // Fast path for a page of older messages: the others, maybe thousands, are already sorted.
  if (loaded.length && compareMessages(sorted.at(-1)!, loaded[0]) < 0)
    return updateRowState([...sorted, ...loaded])
  return updateRowState([...loaded, ...sorted].sort(compareMessages))
}

/**
 * Compares the numbers at the end of the `ID`, which each client counts up. False for messages of different clients.
 */
function wasCreatedBefore(one: ChatMessage, other: ChatMessage) {
  const [[origin, number], [otherOrigin, otherNumber]] = [one, other].map(({ ID }) => ID.split(/-(?=\d+$)/))
  return origin === otherOrigin && Number(number) < Number(otherNumber)
}

/**
 * Inserts the user's unsent messages: failed ones where they were written, others at the end. Failed ones that are
 * older than all loaded messages are left out, unless the list `reachesStart`.
 */
export function withUnsent(loaded: LoadedMessage[], unsent: ChatMessage[], reachesStart: boolean) {
  const list = [...loaded]
  for (const message of unsent.filter(({ status }) => status === 'fail')) {
    const index = list.findLastIndex(each => each.time <= message.time || wasCreatedBefore(each, message)) + 1
    if (index || reachesStart) list.splice(index, 0, message)
  }
  return updateRowState([...list, ...unsent.filter(({ status }) => status !== 'fail')])
}

/** Replaces messages that were read, recalled or changed. Their `RowState` stays. */
export function withChanges(loaded: LoadedMessage[], changed: ChatMessage[]) {
  const byID = new Map(changed.map(message => [message.ID, message]))
  if (!loaded.some(({ ID }) => byID.has(ID))) return loaded
  return updateRowState(
    loaded.map(message => {
      const change = byID.get(message.ID)
      if (!change) return message
      const { isShowTime, startsRun, isDeleted, check, isMore } = message
      return { ...change, isShowTime, startsRun, isDeleted, check, isMore }
    }),
  )
}

/** The service only reports the newest read messages. The user's own messages before them are read too. */
export function withRead(loaded: LoadedMessage[], read: ChatMessage[]) {
  const lastReadSequence = Math.max(...read.map(({ sequence }) => sequence))
  const isNewlyRead = ({ flow, sequence, isPeerRead }: LoadedMessage) =>
    flow === 'out' && !isPeerRead && sequence <= lastReadSequence
  return withChanges(
    loaded,
    loaded.filter(isNewlyRead).map(message => ({ ...message, isPeerRead: true })),
  )
}

export const withRowState = (
  loaded: LoadedMessage[],
  state: RowState,
  applies: (message: LoadedMessage) => boolean,
) => updateRowState(loaded.map(message => (applies(message) ? { ...message, ...state } : message)))
