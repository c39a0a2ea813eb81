import { shallowRef, watch } from 'vue'
import { useAsyncAction } from '@/app/requests/asyncAction'

export interface Reactions {
  /** Set when the user likes it. */
  likeId?: string
  likeCount: number
  /** Set when the user keeps it. */
  collectId?: string
  collects: number
}

/** Sets a mark, or takes it away. The answer is how many there are then. */
type Send<Item> = (item: Item, isSet: boolean) => Promise<{ data: number } | undefined>

/** What the user's taps have changed since these records came. */
const changed = new WeakMap<object, Reactions>()

/** Lets the user like and keep what others have written. */
export function useReactions<Item extends object>(
  current: () => Item,
  marksOf: (item: Item) => Reactions,
  { like, collect }: { like: Send<Item>; collect: Send<Item> },
) {
  const known = (item: Item) => changed.get(item) ?? marksOf(item)
  const reactions = shallowRef(known(current()))
  watch(current, item => (reactions.value = known(item)))

  function change(item: Item, change: Partial<Reactions>) {
    changed.set(item, { ...known(item), ...change })
    reactions.value = known(current())
  }

  /** It shows at once; its count is the server's. */
  const toggle = (mark: 'likeId' | 'collectId', count: 'likeCount' | 'collects', send: Send<Item>) =>
    useAsyncAction(async () => {
      const item = current()
      const { [mark]: former } = known(item)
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
