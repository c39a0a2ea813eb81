import { TYPES, type ChatMessage } from '@/chat/client/types'

/** What the list notes about a message. It is decided once: a message that was shown never changes its height. */
export interface ListMarks {
  /** The time stands above it (groups). */
  isShowTime?: boolean
  /** The first of several by the same person: it carries face and name. */
  startsRun?: boolean
  isDeleted?: boolean
  /** Ticked while several are chosen. */
  check?: boolean
  isMore?: boolean
}

export type HeldMessage = ChatMessage & ListMarks

const inOrder = (a: ChatMessage, b: ChatMessage) => a.time - b.time || a.sequence - b.sequence

const timeBudget = 60
const runBreak = 300
const standsAlone = ({ type, isRevoked }: ChatMessage) => type === TYPES.GROUP_TIP || isRevoked

/** Marks the new messages by their place among the others, which stay as they are. */
function mark(list: HeldMessage[]) {
  let anchor: number | undefined
  let budget = timeBudget
  let former: HeldMessage | undefined
  return list.map(message => {
    if (message.isDeleted) return message
    const gap = message.time - (anchor ?? message.time)
    const isNew = message.isShowTime === undefined
    const isShowTime = isNew ? anchor === undefined || gap > budget : message.isShowTime
    if (isShowTime) {
      anchor = message.time
      budget = timeBudget
    } else budget -= gap
    const startsRun =
      !former ||
      former.from !== message.from ||
      standsAlone(former) ||
      message.time - former.time > runBreak ||
      (message.conversationType === TYPES.GROUP && isShowTime)
    former = message
    return isNew ? { ...message, isShowTime, startsRun, check: false, isMore: false } : message
  })
}

/** Takes in messages, each once, oldest first. */
export function withMessages(held: HeldMessage[], added: ChatMessage[]) {
  const known = new Set(held.map(({ ID }) => ID))
  const fresh = added.filter(({ ID }) => !known.has(ID) && known.add(ID))
  return fresh.length ? mark([...held, ...fresh].sort(inOrder)) : held
}

/** Own messages on their way stand below all others, and already look as they will once they are accepted. */
export const withOutgoing = (held: HeldMessage[], outgoing: ChatMessage[]) =>
  mark([...held, ...outgoing]).slice(held.length)

/** Puts newer states of held messages in their place: read, recalled, changed. The list's own marks stay. */
export function withChanges(held: HeldMessage[], changed: ChatMessage[]) {
  const byID = new Map(changed.map(message => [message.ID, message]))
  if (!held.some(({ ID }) => byID.has(ID))) return held
  return held.map(message => {
    const change = byID.get(message.ID)
    if (!change) return message
    const { isShowTime, startsRun, isDeleted, check, isMore } = message
    return { ...change, isShowTime, startsRun, isDeleted, check, isMore }
  })
}
