// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { sessionRecord } from '@/api/currentSession'
import type { SessionRecord } from '@/api/records/session'
import { post, requestEvents } from '@/api/request'
import { sensitiveWordCheck } from '@/api/service'
import CommentSection from './CommentSection.vue'

vi.mock('@/api/service')

const person = {
  commentatorCode: '',
  commentatorName: '林小满',
  commentIcon: '',
  commentTime: '',
  content: '收到',
}

it('sends a comment only once at a time, and keeps a text that the word check refuses', async () => {
  let stored = () => {}
  const onMsgSend = vi.fn(() => new Promise<void>(resolve => (stored = resolve)))
  const comments = mount(CommentSection, {
    props: { recordId: '7', onMsgSend },
    global: { stubs: { AddFiles: true } },
  })
  const send = async () => {
    await comments.get('form').trigger('submit')
    await flushPromises()
  }
  await comments.get('input').setValue('收到')
  vi.mocked(sensitiveWordCheck).mockResolvedValue(undefined)
  await send()
  expect(onMsgSend).not.toHaveBeenCalled()
  expect(comments.get('input').element.value).toBe('收到')

  vi.mocked(sensitiveWordCheck).mockResolvedValue({ code: 1000, msg: '', data: null, rows: [], total: 0 })
  await send()
  await send()
  const form = { businessId: '7', parentId: '', type: 1, content: '收到', voucher: [] }
  expect(onMsgSend).toHaveBeenCalledExactlyOnceWith(form)
  stored()
  await flushPromises()
  await send()
  expect(onMsgSend).toHaveBeenCalledTimes(2)
})

it('resends a changed text after a lost response as the same comment, but a new text as another one', async () => {
  const marks: string[] = []
  vi.stubGlobal('fetch', (_: string, { headers }: { headers: Record<string, string> }) => {
    marks.push(headers['Idempotency-Key'].split(';')[0])
    return Promise.reject(new Error('no answer'))
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.mocked(sensitiveWordCheck).mockResolvedValue({ code: 1000, msg: '', data: null, rows: [], total: 0 })
  const onMsgSend = (form: object) => post('/comment/v1/reply', form)
  const comments = mount(CommentSection, { props: { onMsgSend }, global: { stubs: { AddFiles: true } } })
  async function send(text: string, section = comments) {
    await section.get('input').setValue(text)
    await section.get('form').trigger('submit')
    await flushPromises()
  }
  for (const text of ['收到', '已收到', '', '谢谢']) await send(text)
  sessionRecord.value = { user: { userCode: '1' } } as SessionRecord
  requestEvents.emit('sessionOver', { token: '' })
  // Restores the text that was not sent.
  await send('谢谢！', mount(CommentSection, { props: { onMsgSend }, global: { stubs: { AddFiles: true } } }))
  expect(marks.map(mark => marks.indexOf(mark))).toEqual([0, 0, 2, 2])
})

it('keeps files for another try if they could not be sent', async () => {
  const onMsgSend = vi.fn()
  const comments = mount(CommentSection, { props: { onMsgSend }, global: { stubs: { AddFiles: true } } })
  const file = { uid: 1, name: 'a.txt', url: 'files/a.txt', type: 'txt' }
  comments.getComponent({ name: 'AddFiles' }).vm.$emit('added', [file])
  await flushPromises()
  await comments.get('form').trigger('submit')
  await flushPromises()
  const form = { parentId: '', type: 1, content: '', voucher: [file] }
  expect(onMsgSend.mock.calls).toEqual([[form], [form]])
  comments.vm.clear()
  await comments.get('form').trigger('submit')
  expect(onMsgSend).toHaveBeenCalledTimes(2)
})

it('shows by how much a comment is too long, and does not send it', async () => {
  const onMsgSend = vi.fn()
  const comments = mount(CommentSection, { props: { onMsgSend }, global: { stubs: { AddFiles: true } } })
  await comments.get('input').setValue('长'.repeat(2012))
  expect(comments.get('[role=alert]').text()).toContain('请删去12字')
  await comments.get('form').trigger('submit')
  await flushPromises()
  expect(onMsgSend).not.toHaveBeenCalled()
})

it('sends a reply as a comment if the answered one was deleted', async () => {
  const onMsgSend = vi.fn()
  const reply = { ...person, id: '2', commentator: '1' }
  const comment = { ...person, id: '1', commentator: '1', commentDetailInfo: [reply] }
  const comments = mount(CommentSection, {
    props: { list: [comment], onMsgSend },
    global: { stubs: { AddFiles: true, UserAvatar: true } },
  })
  await comments.findAll('button.name')[1].trigger('click')
  await comments.get('input').setValue('好的')
  for (const list of [[{ ...comment }], [{ ...comment, commentDetailInfo: [] }]]) {
    await comments.setProps({ list })
    await comments.get('form').trigger('submit')
    await flushPromises()
  }
  expect(onMsgSend.mock.calls.map(([{ parentId }]) => parentId)).toEqual(['2', ''])
})

it('renders long lists of comments in steps', async () => {
  let reachEnd = () => {}
  class Observer {
    constructor(tell: (entries: { isIntersecting: boolean }[]) => void) {
      reachEnd = () => tell([{ isIntersecting: true }])
    }
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal('IntersectionObserver', Observer)
  const list = Array.from({ length: 5000 }, (_, id) => ({ ...person, id: String(id), commentator: '1' }))
  const comments = mount(CommentSection, {
    props: { list },
    global: { stubs: { AddFiles: true, UserAvatar: true } },
    attachTo: document.body,
  })
  const drawn = () => comments.findAllComponents({ name: 'CommentEntry' }).length
  await flushPromises()
  expect(drawn()).toBe(50)
  reachEnd()
  await flushPromises()
  expect(drawn()).toBe(100)
})
