import { TYPES, type GroupMember } from '@/chat/client/types'
import { nameInGroup } from '@/chat/memberNames'
import type { Mention } from '../input/chatDrafts'

/**
 * Removes a whole mention when the character after it was deleted. Returns the new text, the other mentions and the
 * cursor position, or nothing if something else has changed.
 */
export function removeDeletedMention(text: string, previousText: string, mentions: Mention[]) {
  let changeIndex = 0
  while (changeIndex < previousText.length && previousText[changeIndex] === text[changeIndex]) changeIndex++
  const start = previousText.slice(0, changeIndex).lastIndexOf('@')
  if (start < 0 || changeIndex === previousText.length) return
  const mention = mentions.find(each => previousText.slice(start, changeIndex) === `@${each.text}`)
  if (!mention) return
  return {
    text: text.slice(0, start) + text.slice(changeIndex),
    mentions: mentions.filter(each => each !== mention),
    cursor: start,
  }
}

/** The mentions whose names are still in the text, each at a place of its own: "@张三" doesn't count as "@张". */
export function remainingMentions(text: string, mentions: Mention[]) {
  let rest = text
  const remaining = new Set<Mention>()
  for (const mention of [...mentions].sort((a, b) => b.text.length - a.text.length)) {
    const name = `@${mention.text}`
    const place = rest.indexOf(name)
    if (place < 0) continue
    remaining.add(mention)
    rest = `${rest.slice(0, place)}\n${rest.slice(place + name.length)}`
  }
  return mentions.filter(mention => remaining.has(mention))
}

/** Restores the mentions of the people in `atUserList` whose names are in the text. */
export const restoreMentions = (text: string, atUserList: string[], members: readonly GroupMember[]) =>
  remainingMentions(
    text,
    atUserList.map(id => {
      const member = members.find(({ userID }) => userID === id)
      return { text: id === TYPES.EVERYONE ? '所有人' : member ? nameInGroup(member) : id, ids: [id] }
    }),
  )
