import { expect, it } from 'vitest'
import { plainLine } from './markdown'

it.each([
  ['看https://x.example/a_b?c=1#d，谢谢', '看<https://x.example/a_b?c=1#d>，谢谢'],
  ['# 一\n[点我](https://x.example/a_b)', '\\# 一 \\[点我\\](<https://x.example/a_b>)'],
  ['https://x.example/a/longer/address 再说', '<https://x.example/a/longer/address>…'],
  ['a_b *c* <b>', 'a\\_b \\*c\\* \\<b\\>'],
])('escapes %j', (text, line) => expect(plainLine(text, 32)).toBe(line))
