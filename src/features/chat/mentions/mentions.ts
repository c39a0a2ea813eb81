import { TYPES, type GroupMember } from '@/chat/client/types'
import { nameInGroup } from '@/chat/memberNames'
import type { Mention } from '../input/chatDrafts'

/**
 * Removes a mention as a whole once the character after it was deleted. Gives the new text, the mentions left
 * and the place for the cursor; nothing when something else has changed.
 */
export function withoutMention(text: string, former: string, mentions: Mention[]) {
  let end = 0
  while (end < former.length && former[end] === text[end]) end++
  const start = former.slice(0, end).lastIndexOf('@')
  if (start < 0 || end === former.length) return
  const mention = mentions.find(each => former.slice(start, end) === `@${each.text}`)
  if (!mention) return
  return {
    text: text.slice(0, start) + text.slice(end),
    mentions: mentions.filter(each => each !== mention),
    cursor: start,
  }
}

/** The mentions whose names still stand in the text, each in a place of its own: "@张三" is not "@张". */
export function standingMentions(text: string, mentions: Mention[]) {
  let rest = text
  const standing = new Set<Mention>()
  for (const mention of [...mentions].sort((a, b) => b.text.length - a.text.length)) {
    const name = `@${mention.text}`
    const place = rest.indexOf(name)
    if (place < 0) continue
    standing.add(mention)
    rest = `${rest.slice(0, place)}\n${rest.slice(place + name.length)}`
  }
  return mentions.filter(mention => standing.has(mention))
}

/** Whom a text has called, by the names that stand in it. */
export const mentionsOf = (text: string, atUserList: string[], members: readonly GroupMember[]) =>
  standingMentions(
    text,
    atUserList.map(id => {
      const member = members.find(({ userID }) => userID === id)
      return { text: id === TYPES.EVERYONE ? '所有人' : member ? nameInGroup(member) : id, ids: [id] }
    }),
  )
