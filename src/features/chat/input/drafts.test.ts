import { expect, it } from 'vitest'
import type { ChatMessage } from '@/chat/client/types'
import { partsOf, withoutAccepted, withRefused } from './drafts'

const entry = (text: string) => ({ text, message: { ID: text } as ChatMessage })
/** 甲 and 乙 were refused, one after the other, while 丙 was being typed. */
const draft = withRefused(withRefused({ text: '丙', refused: [] }, entry('甲')), entry('乙'))

it.each([
  { text: '甲\n乙\n丙', again: ['甲', '乙'], anew: '丙', without: '乙\n丙' },
  { text: '甲\n乙', again: ['甲', '乙'], anew: '', without: '乙' },
  { text: '甲\n改\n丙', again: ['甲'], anew: '改\n丙', without: '改\n丙' },
  { text: '甲改\n乙\n丙', again: [], anew: '甲改\n乙\n丙', without: '甲改\n乙\n丙' },
  { text: '', again: [], anew: '', without: '' },
])('sends of "$text" as the refused messages only what is unchanged', ({ text, again, anew, without }) => {
  expect(draft.text).toBe('甲\n乙\n丙')
  const { unchanged, typed } = partsOf({ ...draft, text })
  expect([unchanged.map(({ message }) => message?.ID), typed]).toEqual([again, anew])
  expect(withoutAccepted({ ...draft, text }, '甲').text).toBe(without)
})
