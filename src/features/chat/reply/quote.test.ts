import { expect, it } from 'vitest'
import type { ChatMessage, MessageElement } from '@/chat/client/types'
import { isQuotable, quoteOf, toQuotedFields } from './quote'

const notice = (description: string, data: object) =>
  ({
    type: 'TIMCustomElem',
    payload: { description, data: JSON.stringify(data), extension: '' },
  }) as MessageElement
const scan = { fileName: '扫描.PNG', filePath: 'https://a.cn/1.PNG', fileType: 'PNG', fileId: '' }
const plan = { fileName: '排期.xlsx', filePath: 'https://a.cn/2.xlsx', fileType: 'xlsx', fileId: '7' }

it.each([
  [{ type: 'TIMTextElem', payload: { text: '几点？' } }, '{"replyText":"几点？","msgType":"text"}'],
  [
    notice('yunPan', scan),
    '{"fileType":"PNG","filePath":"https://a.cn/1.PNG","fileName":"扫描.PNG","msgType":"PNG"}',
  ],
  [
    notice('yunPan', plan),
    '{"fileType":"xlsx","filePath":"https://a.cn/2.xlsx","msgType":"file","fileName":"排期.xlsx"}',
  ],
  [
    { type: 'TIMImageElem', payload: { imageInfoArray: [{ url: '//a.cn/b/c.jpg' }] } },
    '{"fileName":"c.jpg","fileType":"jpg","msgType":"jpg","filePath":"https://a.cn/b/c.jpg"}',
  ],
  [
    { type: 'TIMImageElem', payload: { imageInfoArray: [] } },
    '{"fileName":"","fileType":"","msgType":"","filePath":""}',
  ],
  [
    { type: 'TIMVideoFileElem', payload: { videoUrl: 'https://a.cn/d.mp4' } },
    '{"fileName":"d.mp4","fileType":"mp4","msgType":"file","filePath":"https://a.cn/d.mp4"}',
  ],
  [
    { type: 'TIMFileElem', payload: { fileName: 'e.zip' } },
    '{"fileName":"e.zip","fileType":"","msgType":"file","filePath":""}',
  ],
  [
    { type: 'TIMSoundElem', payload: { second: 5, url: '/f.aac' } },
    '{"second":5,"msgType":"second","filePath":"/f.aac"}',
  ],
])('stores the fields of %j that a reply shows', (quoted, fields) => {
  expect(JSON.stringify(toQuotedFields(quoted as MessageElement))).toBe(fields)
})

it('quotes only the own text of a reply, and no business notices', () => {
  const message = (element: MessageElement) =>
    ({ ID: '1', nick: '甲', nameCard: '组长', ...element }) as ChatMessage
  const answer = message(notice('reply', { replyContent: '三点', replyText: '几点？', msgType: 'text' }))
  expect(quoteOf(answer)).toEqual({ id: '1', name: '组长', type: 'TIMTextElem', payload: { text: '三点' } })
  expect(isQuotable(answer)).toBe(true)
  expect(isQuotable(message(notice('approval', {})))).toBe(false)
})
