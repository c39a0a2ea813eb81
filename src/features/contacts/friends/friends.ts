import type { Friend, FriendGroup } from '@/chat/client/types'

/** What the user calls a friend. */
export const friendName = ({ remark, profile }: Friend) => remark || profile.nick

/** Friends found by either of their names. */
export const searchFriends = (friends: readonly Friend[], text: string) =>
  friends.filter(({ remark, profile }) => remark.includes(text) || profile.nick.includes(text))

const indexLetters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ#']

/**
 * Friends under the first letter of their name, "#" last. `getWordsCode` writes a name in Latin letters.
 * Under a letter they keep their order.
 */
export function indexFriends(friends: readonly Friend[], getWordsCode: (text: string) => string) {
  const groups = new Map(indexLetters.map(letter => [letter, [] as Friend[]]))
  for (const friend of friends) {
    const letter = getWordsCode(friendName(friend)).charAt(0).toUpperCase()
    ;(groups.get(letter) ?? groups.get('#')!).push(friend)
  }
  return [...groups].filter(([, list]) => list.length).map(([letter, list]) => ({ letter, list }))
}

/** A friend group as its panel shows it. `size` counts members that are friends no more, too. */
export function groupPanels(groups: readonly FriendGroup[], friends: readonly Friend[]) {
  return groups.map(({ name, userIDList }) => {
    const members = new Set(userIDList)
    return {
      name,
      size: userIDList.length,
      child: friends.filter(({ userID }) => members.has(userID)),
    }
  })
}
