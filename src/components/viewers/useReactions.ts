import { shallowRef, watch } from 'vue'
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

/** Reactions that the user has changed, by loaded record. */
const changedReactions = new WeakMap<object, Reactions>()

/** Lets the user like and save an item, such as an article. */
export function useReactions<Item extends object>(
  current: () => Item,
  loadedReactions: (item: Item) => Reactions,
  { like, collect }: { like: Send<Item>; collect: Send<Item> },
) {
  const currentReactions = (item: Item) => changedReactions.get(item) ?? loadedReactions(item)
  const reactions = shallowRef(currentReactions(current()))
  watch(current, item => (reactions.value = currentReactions(item)))

  function change(item: Item, change: Partial<Reactions>) {
    changedReactions.set(item, { ...currentReactions(item), ...change })
    reactions.value = currentReactions(current())
  }

  /** Shows the change at once. The count comes from the server. */
  const toggle = (mark: 'likeId' | 'collectId', count: 'likeCount' | 'collects', send: Send<Item>) =>
    useAsyncAction(async () => {
      const item = current()
      const { [mark]: former } = currentReactions(item)
      change(item, { [mark]: former ? '' : '1' })
      const answer = await send(item, !former)
      change(item, answer ? { [count]: answer.data } : { [mark]: former })
    }).run

  return {
    reactions,
    like: toggle('likeId', 'likeCount', like),
    collect: toggle('collectId', 'collects', collect),
  }
}
