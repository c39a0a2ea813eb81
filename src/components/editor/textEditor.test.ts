// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { cleanPastedHtml, emptyIfBlank, withoutEmptyParagraphs } from './textEditor'

it.each([
  ['<p>一</p><p><br></p><p>三</p>', '<p>一</p><p>三</p>'],
  ['<h1>标题</h1><ul><li><p>条</p></li></ul><p style="text-align: right">右</p>', undefined],
  ['<p><img src="a.png"></p><p> </p>', '<p><img src="a.png"></p>'],
  ['<table><tbody><tr><td><p></p></td><td><p>格</p></td></tr></tbody></table>', undefined],
  ['<p></p><p><br></p>', ''],
  ['<video src="a.mp4"></video>', undefined],
  ['', ''],
])('saves %s as %s', (html, kept = html) => expect(withoutEmptyParagraphs(html)).toBe(kept))

it.each([
  ['<p>  </p><p><br></p>', false],
  ['<p></p><p>三</p>', true],
  ['<table><tbody><tr><td><p></p></td></tr></tbody></table>', true],
  ['<p><img src="a.png"></p>', true],
])('a report of %s has content: %s', (html, has) => expect(emptyIfBlank(html)).toBe(has ? html : ''))

it.each([
  [
    '<p class="MsoNormal" style="font-size:16pt;color:white;text-align:center"><b>年度<o:p></o:p></b><span style="font-family:宋体">总结</span></p>',
    '<p style="text-align: center;"><b>年度</b><span style="">总结</span></p>',
  ],
  [
    '<img src="data:image/png;base64,AA"><img src="https://a.example/b.png">',
    '<img src="https://a.example/b.png">',
  ],
  // Copied from this editor.
  [
    '<p data-pm-slice="1 1 []"><span style="font-size: 20px;">大</span></p>',
    '<p><span style="font-size: 20px;">大</span></p>',
  ],
])('pastes %s as %s', (html, pasted) => expect(cleanPastedHtml(html)).toBe(pasted))
