// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { nextTick, shallowRef } from 'vue'
import { useReactions } from './useReactions'

it('keeps a like if an older state of the article loads before or after the response to it', async () => {
  const unliked = () => ({ id: '1', likeCount: 2, collects: 0 })
  const article = shallowRef(unliked())
  let answer!: (count?: { data: number }) => void
  const send = () => new Promise<{ data: number } | undefined>(resolve => (answer = resolve))
  const { reactions, like } = useReactions(
    () => article.value,
    item => item,
    {
      idOf: ({ id }) => id,
      like: send,
      collect: send,
    },
  )
  const liking = like()
  article.value = unliked()
  await nextTick()
  expect(reactions.value.likeId).toBe('1')
  answer({ data: 3 })
  await liking
  article.value = unliked()
  await nextTick()
  expect(reactions.value).toMatchObject({ likeId: '1', likeCount: 3 })

  // The response to the unlike is lost, but the article has loaded again.
  const unliking = like()
  article.value = unliked()
  await nextTick()
  answer()
  await unliking
  expect(reactions.value).toMatchObject({ likeCount: 2 })
  expect(reactions.value.likeId).toBeFalsy()
})

it('changes what the user sees, also after a change on another page', async () => {
  const asked: boolean[] = []
  const send = async (_: object, isSet: boolean) => {
    asked.push(isSet)
    return { data: isSet ? 1 : 0 }
  }
  const open = () => {
    const post = { id: '2', likeCount: 0, collects: 0 }
    return useReactions(
      () => post,
      item => item,
      { idOf: ({ id }) => id, like: send, collect: send },
    )
  }
  const [inList, onPage] = [open(), open()]
  expect(inList.reactions.value.likeId).toBeFalsy()
  await onPage.like()
  expect(inList.reactions.value).toMatchObject({ likeId: '1', likeCount: 1 })
  await inList.like()
  expect(onPage.reactions.value).toMatchObject({ likeId: '', likeCount: 0 })
  expect(asked).toEqual([true, false])
})
