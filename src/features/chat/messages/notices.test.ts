// @vitest-environment jsdom
import { createApp, h } from 'vue'
import { expect, it, vi } from 'vitest'
import type { ChatMessage } from '@/chat/client/types'
import CustomMessage from './CustomMessage.vue'
import { showsNothing } from './notices'

const notice = (description: string, data: string, extension = '') =>
  ({
    type: 'TIMCustomElem',
    conversationType: 'C2C',
    payload: { description, data, extension },
  }) as ChatMessage<'TIMCustomElem'>

function shown(message: ChatMessage<'TIMCustomElem'>) {
  const place = document.createElement('div')
  createApp(() => h(CustomMessage, { message })).mount(place)
  return place
}

it.each([
  ['constructor', '{}', '', '[自定义消息]'],
  ['agencyJob', '{}', '', '[工单提醒]'],
  ['anything', 'group_create', 'no record', '欢迎各位群友'],
  ['评价', 'evaluation', '{"score":2,"comment":"好"}', '评价好'],
  ['', '{"businessID":1,"actionType":2}', '', '取消通话'],
])('shows a "%s" notice with %s%s as "%s"', (description, data, extension, text) => {
  expect(shown(notice(description, data, extension)).textContent).toBe(text)
})

it.each([
  ['approval', 'null'],
  ['approval', '{'],
  ['unknown', ''],
  ['order', 'order', '{'],
  ['', '{"businessID":1,"actionType":1,"data":"{"}'],
  ['sentChatHistory', '{}'],
])('hides a "%s" notice with %s%s', (description, data, extension = '') => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  expect(showsNothing(notice(description, data, extension))).toBe(true)
  warn.mockRestore()
})

it('keeps the row of a recalled notice, whose content is gone', () => {
  expect(showsNothing({ ...notice('', ''), isRevoked: true })).toBe(false)
})

it('never renders data from others as elements', () => {
  const forged = { __v_isVNode: true, type: 'img', props: { src: 'x', onerror: 'alert(1)' }, shapeFlag: 1 }
  const place = shown(notice('updTime', JSON.stringify({ info: forged })))
  expect(place.querySelector('img')).toBe(null)
  expect(place.textContent).toContain('[object Object]')
})
