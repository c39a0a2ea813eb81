import { TYPES, type ChatMessage } from '@/chat/client/types'

/** What the list notes about a message. */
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

/**
 * Says which messages carry a time, and which a face. A mark that was shown stays, so that older messages
 * come in front without a change to the others; one that a deleted or recalled message had goes to the next.
 */
function mark(list: HeldMessage[]) {
  let anchor: number | undefined
  let budget = timeBudget
  let former: HeldMessage | undefined
  return list.map(message => {
    if (message.isDeleted) return message
    const gap = message.time - (anchor ?? message.time)
    const isShowTime = message.isShowTime || anchor === undefined || gap > budget
    if (isShowTime) {
      anchor = message.time
      budget = timeBudget
    } else budget -= gap
    const startsRun =
      message.startsRun ||
      !former ||
      former.from !== message.from ||
      standsAlone(former) ||
      message.time - former.time > runBreak ||
      (message.conversationType === TYPES.GROUP && isShowTime)
    former = message
    return isShowTime === message.isShowTime && startsRun === message.startsRun
      ? message
      : { check: false, isMore: false, ...message, isShowTime, startsRun }
  })
}

/** Takes in messages, each once, oldest first. */
export function withMessages(held: HeldMessage[], added: ChatMessage[]) {
  const fresh = new Map(added.map(message => [message.ID, message]))
  for (const { ID } of held) fresh.delete(ID)
  if (!fresh.size) return held
  const news = [...fresh.values()].sort(inOrder)
  // A page of older messages comes in front of thousands that stand in order already.
  if (held.length && inOrder(news.at(-1)!, held[0]) < 0) return mark([...news, ...held])
  return mark([...held, ...news].sort(inOrder))
}

/** Each client numbers the messages that it makes. */
function isMadeBefore(one: ChatMessage, other: ChatMessage) {
  const [[origin, number], [otherOrigin, otherNumber]] = [one, other].map(({ ID }) => ID.split(/-(?=\d+$)/))
  return origin === otherOrigin && Number(number) < Number(otherNumber)
}

/**
 * Takes in the user's own unsent messages: below all others what is on its way, and what was refused where it was
 * written. Unless the list reaches back to the start, those from before its first message come with that place.
 */
export function withUnsent(held: HeldMessage[], unsent: ChatMessage[], reachesStart: boolean) {
  const list = [...held]
  for (const message of unsent.filter(({ status }) => status === 'fail')) {
    const place = list.findLastIndex(each => each.time <= message.time || isMadeBefore(each, message)) + 1
    if (place || reachesStart) list.splice(place, 0, message)
  }
  return mark([...list, ...unsent.filter(({ status }) => status !== 'fail')])
}

/** Puts newer states of held messages in their place: read, recalled, changed. The list's own marks stay. */
export function withChanges(held: HeldMessage[], changed: ChatMessage[]) {
  const byID = new Map(changed.map(message => [message.ID, message]))
  if (!held.some(({ ID }) => byID.has(ID))) return held
  return mark(
    held.map(message => {
      const change = byID.get(message.ID)
      if (!change) return message
      const { isShowTime, startsRun, isDeleted, check, isMore } = message
      return { ...change, isShowTime, startsRun, isDeleted, check, isMore }
    }),
  )
}

/** The service names only the newest messages that were read at once: so were the own ones before them. */
export function withRead(held: HeldMessage[], read: ChatMessage[]) {
  const last = Math.max(...read.map(({ sequence }) => sequence))
  const isNews = ({ flow, sequence, isPeerRead }: HeldMessage) =>
    flow === 'out' && !isPeerRead && sequence <= last
  return withChanges(
    held,
    held.filter(isNews).map(message => ({ ...message, isPeerRead: true })),
  )
}

export const withMarks = (
  held: HeldMessage[],
  marks: ListMarks,
  applies: (message: HeldMessage) => boolean,
) => mark(held.map(message => (applies(message) ? { ...message, ...marks } : message)))
