import { expect, it } from 'vitest'
import type { ChatMessage } from '@/chat/client/types'
import { splitDraft, withoutAccepted, withRefused, type Quote } from './chatDrafts'

const entry = (text: string) => ({ text, message: { ID: text } as ChatMessage })
/** 甲 and 乙 failed, one after the other, while 丙 was being typed. */
const draft = withRefused(withRefused({ text: '丙', refused: [] }, entry('甲')), entry('乙'))

it.each([
  { text: '甲\n乙\n丙', again: ['甲', '乙'], anew: '丙', without: '乙\n丙' },
  { text: '甲\n乙', again: ['甲', '乙'], anew: '', without: '乙' },
  { text: '甲\n改\n丙', again: ['甲'], anew: '改\n丙', without: '改\n丙' },
  { text: '甲改\n乙\n丙', again: [], anew: '甲改\n乙\n丙', without: '甲改\n乙\n丙' },
  { text: '', again: [], anew: '', without: '' },
])('finds the failed messages that are unchanged in "$text"', ({ text, again, anew, without }) => {
  expect(draft.text).toBe('甲\n乙\n丙')
  const { unchanged, typed } = splitDraft({ ...draft, text })
  expect([unchanged.map(({ message }) => message?.ID), typed.text]).toEqual([again, anew])
  expect(withoutAccepted({ ...draft, text }, '甲').text).toBe(without)
})

const quote = (id: string) => ({ id, name: '', type: 'TIMTextElem', payload: { text: '' } }) as Quote
const answer = { ...entry('好的'), quote: quote('问'), mentions: [{ text: '甲', ids: ['1'] }] }

it('restores a failed reply with its quote and mentions', () => {
  const draft = withRefused({ text: '', refused: [] }, answer)
  expect(draft).toMatchObject({ text: '好的', quote: answer.quote, mentions: answer.mentions })
  expect(splitDraft(draft).unchanged).toEqual([answer])
  expect(splitDraft({ ...draft, text: '好的！' }).typed).toEqual({
    ...answer,
    text: '好的！',
    message: undefined,
  })
  // Text that is added after the reply has no quote.
  expect(splitDraft({ ...draft, text: '好的\n还有' }).typed).toMatchObject({ text: '还有', quote: undefined })
})

it('keeps the quote of newly typed text', () => {
  const draft = withRefused({ text: '不行', refused: [], quote: quote('又问') }, answer)
  const { unchanged, typed } = splitDraft(draft)
  expect([unchanged[0].quote?.id, typed.quote?.id]).toEqual(['问', '又问'])
})
