// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { getCommentList } from '@/api/comments'
import CommentSection from './CommentSection.vue'
import RecordComments from './RecordComments.vue'

vi.mock('@/api/comments')

it('shows the result of the latest request, even if an older one is answered later', async () => {
  const answers: ((ids: string[]) => void)[] = []
  vi.mocked(getCommentList).mockImplementation(
    () =>
      new Promise(resolve =>
        answers.push(ids =>
          resolve({ data: ids.map(id => ({ id })) } as Awaited<ReturnType<typeof getCommentList>>),
        ),
      ),
  )
  const record = mount(RecordComments, {
    props: { id: '7', list: [] },
    global: { stubs: { CommentSection: true } },
  })
  const comments = record.getComponent(CommentSection)
  comments.vm.$emit('refreshComments')
  comments.vm.$emit('refreshComments')
  answers[1](['2', '1'])
  answers[0](['1'])
  await flushPromises()
  expect(comments.props('list')).toEqual([{ id: '2' }, { id: '1' }])
})
