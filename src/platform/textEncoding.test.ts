import { expect, it } from 'vitest'
import { decodeText, detectEncoding } from './textEncoding'

const bytes = (...parts: (string | number[])[]) => Buffer.concat(parts.map(part => Buffer.from(part)))
const firstLine = { gbk: [0xb5, 0xda, 0xd2, 0xbb, 0xd0, 0xd0], utf16: Buffer.from('第一行', 'utf16le') }

it.each([
  ['UTF-8', bytes('第一行'), 'utf-8', '第一行'],
  ['UTF-8 with a mark', bytes('\uFEFF第一行'), 'utf-8', '第一行'],
  ['UTF-8 cut in a character', bytes('第一行').subarray(0, -1), 'utf-8', '第一'],
  ['UTF-8 with a broken character', bytes('第一行\n第', [0xe4], '二行'), 'utf-8', '第一行\n第\uFFFD二行'],
  ['that of Chinese Windows', bytes('1. ', firstLine.gbk), 'gb18030', '1. 第一行'],
  ['that of Chinese Windows, cut', bytes(firstLine.gbk.slice(0, -1)), 'gb18030', '第一'],
  ['UTF-16', bytes([0xff, 0xfe], [...firstLine.utf16]), 'utf-16le', '第一行'],
  ['UTF-16 of other machines', bytes([0xfe, 0xff], [...firstLine.utf16.swap16()]), 'utf-16be', '第一行'],
  ['no text', bytes(), 'utf-8', ''],
])('detects and decodes %s', (_, content, encoding, text) => {
  expect(detectEncoding(content)).toBe(encoding)
  expect(decodeText(content)).toBe(text)
})
