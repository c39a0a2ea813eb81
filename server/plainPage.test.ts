import { expect, it } from 'vitest'
import { editorHtml } from './plainPage'

const file = `/files/${'0'.repeat(32)}.jpg`
const link = (address: string, name: string) =>
  `<a href="${address}" target="_blank" rel="noopener noreferrer">打开${name}</a>`

it.each([
  ['a picture of this server', `<img src="https://old.example${file}">`, `<img src="${file}">`],
  [
    'one of another',
    '<p><img alt="a" src="https://a.example/?a=1&amp;b=2" /></p>',
    `<p>${link('https://a.example/?a=1&amp;b=2', '图片')}</p>`,
  ],
  ['a film of another', "<iframe src='//a.example/v'></iframe>", `${link('//a.example/v', '视频')}</iframe>`],
  [
    'the end of its place',
    '</main></WRITTEN-TEXT></</mainmain>',
    '</no-main></no-WRITTEN-TEXT></</no-mainmain>',
  ],
])('shows on pages outside the app %s', (_, text, shown) => {
  expect(editorHtml(text).toString()).toBe(shown)
})

it('reads a text full of open tags quickly', () => {
  const begin = performance.now()
  for (const part of ['<img ', '<img src=', 'src=https://', '<iframe src=https://a'])
    editorHtml(part.repeat(20_000))
  editorHtml(`<img src=//${'a.'.repeat(100_000)}`)
  expect(performance.now() - begin).toBeLessThan(2000)
})
