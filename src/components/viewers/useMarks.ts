import { shallowRef, watch } from 'vue'
import { useAsyncAction } from '@/app/asyncAction'

export interface Marks {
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
const changed = new WeakMap<object, Marks>()

/** Lets the user like and keep what others have written. */
export function useMarks<Item extends object>(
  current: () => Item,
  marksOf: (item: Item) => Marks,
  { like, collect }: { like: Send<Item>; collect: Send<Item> },
) {
  const known = (item: Item) => changed.get(item) ?? marksOf(item)
  const marks = shallowRef(known(current()))
  watch(current, item => (marks.value = known(item)))

  function change(item: Item, change: Partial<Marks>) {
    changed.set(item, { ...known(item), ...change })
    marks.value = known(current())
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
    marks,
    like: toggle('likeId', 'likeCount', like),
    collect: toggle('collectId', 'collects', collect),
  }
}
