// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { plainText } from './plainText'

it.each([
  [
    '<table><tr><td>新签客户</td><td>12</td><td>14</td></tr></table><p>下<b>季度</b></p>',
    '新签客户 12 14 下季度',
  ],
  ['第一行<br>第二行\n&lt;b&gt;', '第一行 第二行 <b>'],
  ['<p><br></p><style>p { color: red }</style>', ''],
  [null, ''],
])('converts %s to "%s"', (html, text) => {
  expect(plainText(html)).toBe(text)
})
