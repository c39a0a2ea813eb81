import { computed, shallowReactive } from 'vue'
import { sessionToken } from '@/api/currentSession'
import { useAsyncAction } from '@/app/requests/asyncAction'

export interface Reactions {
  /** Set if the user likes the item. */
  likeId?: string
  likeCount: number
  /** Set if the user has saved the item. */
  collectId?: string
  collects: number
}

/** Adds or removes a reaction. Returns the new count. */
type Send<Item> = (item: Item, isSet: boolean) => Promise<{ data: number } | undefined>

/**
 * Reactions that the user has changed, on all pages. They replace those of records that were first shown before `until`,
 * which may have been requested before the change.
 */
const changes = shallowReactive(new Map<string, { reactions: Partial<Reactions>; until: number }>())
/** When each loaded record was first shown. */
const shownSince = new WeakMap<object, number>()

/** Lets the user like and save an item, such as an article. */
export function useReactions<Item extends object>(
  current: () => Item,
  loadedReactions: (item: Item) => Reactions,
  { idOf, like, collect }: { idOf: (item: Item) => string; like: Send<Item>; collect: Send<Item> },
) {
  /** With the session, since requests that are running when it ends never settle. */
  const keyOf = (item: Item, mark: string) => `${sessionToken.value} ${mark} ${idOf(item)}`

  const reactions = computed<Reactions>(() => {
    const item = current()
    const since = shownSince.get(item) ?? performance.now()
    shownSince.set(item, since)
    const changed = ['likeId', 'collectId'].map(mark => changes.get(keyOf(item, mark)))
    return Object.assign(
      { ...loadedReactions(item) },
      ...changed.map(change => change && since < change.until && change.reactions),
    )
  })

  /** Shows the change at once. The count comes from the server. */
  const toggle = (mark: 'likeId' | 'collectId', count: 'likeCount' | 'collects', send: Send<Item>) =>
    useAsyncAction(async () => {
      const item = current()
      const key = keyOf(item, mark)
      const { [mark]: former, [count]: formerCount } = reactions.value
      const startedAt = performance.now()
      function show(isSet: boolean, number: number, until: number) {
        const change = { reactions: { [mark]: isSet ? '1' : '', [count]: number }, until }
        changes.set(key, change)
        return change
      }

      const change = show(!former, formerCount, Infinity)
      const answer = await send(item, !former)
      // The user may have changed it again on another page.
      if (changes.get(key) !== change) return
      if (answer) show(!former, answer.data, performance.now() + 5000)
      // If only the response was lost, a record that was loaded since has the change.
      else show(!!former, formerCount, startedAt)
    }).run

  return {
    reactions,
    like: toggle('likeId', 'likeCount', like),
    collect: toggle('collectId', 'collects', collect),
  }
}
