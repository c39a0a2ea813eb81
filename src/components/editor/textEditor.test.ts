// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { writtenText } from './textEditor'

it.each([
  ['<p>一</p><p><br></p><p>三</p>', '<p>一</p><p>三</p>'],
  ['<h1>标题</h1><ul><li><p>条</p></li></ul><p style="text-align: right">右</p>', undefined],
  ['<p><img src="a.png"></p><p> </p>', '<p><img src="a.png"></p>'],
  ['<table><tbody><tr><td><p></p></td><td><p>格</p></td></tr></tbody></table>', undefined],
  ['<p></p><p><br></p>', ''],
  ['<video src="a.mp4"></video>', undefined],
  ['', ''],
])('%s is kept as %s', (html, kept = html) => expect(writtenText(html)).toBe(kept))
