import type { Friend, FriendGroup } from '@/chat/client/types'

export const friendName = ({ remark, profile }: Friend) => remark || profile.nick

/** Searches both the friends' names and the user's own names for them. */
export const searchFriends = (friends: readonly Friend[], text: string) =>
  friends.filter(({ remark, profile }) => remark.includes(text) || profile.nick.includes(text))

const indexLetters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ#']

/**
 * Groups friends by the first letter of their name, with "#" last. `getWordsCode` converts a name to Latin letters.
 * Friends with the same letter keep their order.
 */
export function indexFriends(friends: readonly Friend[], getWordsCode: (text: string) => string) {
  const groups = new Map(indexLetters.map(letter => [letter, [] as Friend[]]))
  for (const friend of friends) {
    const letter = getWordsCode(friendName(friend)).charAt(0).toUpperCase()
    ;(groups.get(letter) ?? groups.get('#')!).push(friend)
  }
  return [...groups].filter(([, list]) => list.length).map(([letter, list]) => ({ letter, list }))
}

/** Friend groups as shown in their list. `size` also counts members who are no longer friends. */
export function groupPanels(groups: readonly FriendGroup[], friends: readonly Friend[]) {
  return groups.map(({ name, userIDList }) => {
    const memberIds = new Set(userIDList)
    return {
      name,
      size: userIDList.length,
      members: friends.filter(({ userID }) => memberIds.has(userID)),
    }
  })
}
