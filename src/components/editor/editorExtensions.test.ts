// @vitest-environment jsdom
import { Editor } from '@tiptap/core'
import { expect, it, vi } from 'vitest'
import { sanitizeHtml } from './sanitizeHtml'
import { editorExtensions, htmlOfEditor } from './editorExtensions'
import { withoutEmptyParagraphs } from './textEditor'
import { toWebAddress } from './webAddress'

vi.mock('@/components/dialogs/ask')

/** Returns the text after it was opened in an editor and saved without changes. */
function saveUnchanged(html: string) {
  const editor = new Editor({ extensions: editorExtensions })
  editor.commands.setContent(sanitizeHtml(html))
  const text = htmlOfEditor(editor)
  editor.destroy()
  return text
}

const sample = [
  '<h2 style="text-align: center;">年度<u>总结</u></h2>',
  '<p style="background-color: rgb(255, 216, 0); color: red;">面积 120 m<sup>2</sup>，H<sub>2</sub>O，<mark>重点</mark><small>注</small><kbd>Ctrl</kbd></p>',
  '<p><strong>粗</strong><em>斜</em><s>删</s><code>码</code><span style="font-size: 20px; letter-spacing: 2px;">大</span></p>',
  '<p style="padding-left: 4em;"><a target="_blank" rel="noopener noreferrer" href="https://www.example.cn">链接</a><br>下一行</p>',
  '<ol start="3"><li><p>三</p><ul><li><p>点</p></li></ul></li></ol>',
  '<table style="width: 100%;"><tbody><tr style="height: 40px;"><th colspan="2"><p>表</p></th></tr>',
  '<tr><td style="background-color: yellow; border: 1px solid red;"><p>1</p></td><td><p style="color: blue;">2</p></td></tr></tbody></table>',
  '<blockquote style="padding: 0px 1em;"><p>引用</p></blockquote><pre><code class="language-css">a {}</code></pre>',
  '<div style="color: green;"><p>段</p></div><dl><dt><p>词</p></dt><dd><p>义</p></dd></dl>',
  '<p>见<img src="https://files.example/b.png" width="20">图</p>',
  '<hr style="margin: 10px 0px;"><img src="https://files.example/a.png" alt="图" width="120">',
  '<video src="https://files.example/a.mp4" controls=""></video><audio src="https://files.example/a.mp3" controls=""></audio>',
].join('')

/** Ignores the order of attributes and styles. */
function normalize(html: string) {
  const page = document.createElement('div')
  page.innerHTML = html
  for (const element of page.querySelectorAll<HTMLElement>('*')) {
    const looks = element.style.cssText.split(';').map(look => look.trim())
    const attributes = Array.from(element.attributes, ({ name, value }) => [name, value])
    for (const [name] of attributes) element.removeAttribute(name)
    for (const [name, value] of attributes.sort())
      element.setAttribute(name, name === 'style' ? looks.filter(Boolean).sort().join('; ') : value)
  }
  return page.innerHTML.replaceAll('><', '>\n<')
}

it('keeps a text with all formats unchanged', () => {
  expect(normalize(sanitizeHtml(sample))).toBe(normalize(sample))
  expect(normalize(saveUnchanged(sample))).toBe(normalize(sample))
  expect(normalize(withoutEmptyParagraphs(saveUnchanged(`<p></p>${sample}<p><br></p>`)))).toBe(
    normalize(sample),
  )
})

it.each([
  ['<p align="right"><font color="red" face="楷体">红</font></p>', /text-align: right.*color: red.*楷体/],
  ['<table><tr><td bgcolor="yellow">1</td></tr></table>', /<td style="background-color: yellow/],
  ['<p><a href="www.example.cn">x</a></p>', /href="https:\/\/www.example.cn"/],
])('converts old HTML: %s', (html, today) => expect(saveUnchanged(html)).toMatch(today))

it.each([
  ['www.example.cn', 'https://www.example.cn'],
  [' example.cn/a?b=1 ', 'https://example.cn/a?b=1'],
  ['http://10.0.0.8:8080/a', 'http://10.0.0.8:8080/a'],
  ['li@example.cn', 'mailto:li@example.cn'],
  ['tel:10086', 'tel:10086'],
  ['请看附件', undefined],
  ['example', undefined],
  ['javascript:alert(1)', undefined],
  ['https://', undefined],
])('completes "%s" to %s', (typed, address) => expect(toWebAddress(typed)).toBe(address))
