// @vitest-environment jsdom
import { expect, it } from 'vitest'
import type { SessionRecord } from '@/api/records/session'
import { useSignedIn } from '@/stores/signedIn'
import { sanitizeHtml, sanitizeMail, blockExternalMedia, linkExternalMedia } from './sanitizeHtml'

it.each([
  '<script>alert(1)</script>',
  '<ScRiPt src=//evil.example/x.js></sCrIpT>',
  '<img src=x onerror=alert(1)>',
  '<img src="x" ONLOAD="alert(1)">',
  '<svg/onload=alert(1)>',
  '<svg><script>alert(1)</script></svg>',
  '<svg><animate onbegin=alert(1) attributeName=x dur=1s>',
  '<body onload=alert(1)>',
  '<a href="javascript:alert(1)">x</a>',
  '<a href="jav&#x09;ascript:alert(1)">x</a>',
  '<a href=" &#14;  javascript:alert(1)">x</a>',
  '<a href="JaVaScRiPt&colon;alert(1)">x</a>',
  '<a href="vbscript:msgbox(1)">x</a>',
  '<a href="data:text/html,<script>alert(1)</script>">x</a>',
  '<iframe src="javascript:alert(1)"></iframe>',
  '<iframe srcdoc="<script>alert(1)</script>"></iframe>',
  '<object data="javascript:alert(1)"></object><embed src="javascript:alert(1)">',
  '<math><mi xlink:href="javascript:alert(1)">x</mi></math>',
  '<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=1 onerror=alert(1)&gt;">',
  '<noscript><p title="</noscript><img src=x onerror=alert(1)>">',
  '<form action="javascript:alert(1)"><button formaction="javascript:alert(1)">x</button></form>',
  '<meta http-equiv="refresh" content="0;url=javascript:alert(1)">',
  '<base href="javascript:alert(1)//">',
  '<link rel=stylesheet href="javascript:alert(1)"><style>@import "javascript:alert(1)"</style>',
  '<video><source onerror="alert(1)"></video>',
  '<details open ontoggle=alert(1)>x</details>',
  '<div style="width:expression(alert(1))">x</div>',
  '<table background="javascript:alert(1)"><tr><td>x</td></tr></table>',
  '<<script>alert(1)//<</script>',
  '<template><img src=x onerror=alert(1)></template>',
])('removes scripts: %s', html => {
  const page = document.createElement('div')
  page.innerHTML = sanitizeHtml(html)
  const elements = [...page.querySelectorAll('*')]
  expect(
    page.querySelector('script,style,iframe,object,embed,svg,math,form,meta,base,link,template'),
  ).toBeNull()
  const attributes = elements.flatMap(element => [...element.attributes])
  expect(attributes.filter(({ name }) => name.startsWith('on'))).toEqual([])
  expect(attributes.filter(({ value }) => /script:|expression|data:text/i.test(value))).toEqual([])
})

it('keeps the style sheets and classes of a mail, but no scripts', () => {
  const text = sanitizeMail(
    '<style>p { top: 0 }</style><p class="a" onclick="alert(1)">x</p><script>alert(1)</script>',
  )!
  expect([...text.children].map(({ tagName }) => tagName)).toEqual(['STYLE', 'P'])
  expect(text.querySelector('p')!.outerHTML).toBe('<p class="a">x</p>')
})

it.each([
  ['<div style="position: fixed; inset: 0px; color: red;">x</div>', '<div style="color: red;">x</div>'],
  [
    '<p style="background-color: red; background-image: url(//x)">x</p>',
    '<p style="background-color: red;">x</p>',
  ],
  ['<p style="border-image: var(--none, u\\72l(//x)); color: red">x</p>', '<p style="color: red;">x</p>'],
  ['<p style="margin-top: -900px">x</p>', '<p>x</p>'],
  ['<p class="van-overlay" id="app">x</p>', '<p>x</p>'],
])('removes styles that affect the page: %s', (html, clean) => expect(sanitizeHtml(html)).toBe(clean))

it.each([
  '<h1>标题</h1><p style="text-align: center;"><strong>粗</strong><em>斜</em><u>下</u><s>删</s></p>',
  '<p><span style="color: rgb(255, 0, 0); font-size: 20px; font-family: 楷体;">红</span></p>',
  '<table><tbody><tr><th colspan="2">表</th></tr><tr><td style="border: 1px solid red;">1</td></tr></tbody></table>',
  '<img src="https://files.example/a.png" alt="图" width="120">',
  '<pre><code class="language-css">a {}</code></pre>',
  '<ol start="3"><li>三</li></ol>',
])('keeps common formats: %s', html => {
  const plain = (text: string) => text.replaceAll(/\s+|;(?=")/g, '')
  expect(plain(sanitizeHtml(html))).toBe(plain(html))
})

it.each([
  ['<img src="https://evil.example/?said=1" alt="图">', '图', 'https://evil.example/?said=1'],
  ['<img src="//evil.example/x">', 'http://evil.example/x', 'http://evil.example/x'],
  [
    '<img src="//evil.example/files/b96568939d2131fabf1ebc8a2310313f">',
    'http://evil.example/files/b96568939d2131fabf1ebc8a2310313f',
    'http://evil.example/files/b96568939d2131fabf1ebc8a2310313f',
  ],
  ['<video poster="https://evil.example/x" src="/files/1.mp4"></video>', 'https://evil.example/x', undefined],
  ['<img src="/files/1.png">', '', undefined],
])('replaces external media with links: %s', (html, text, address) => {
  const area = document.createElement('div')
  area.innerHTML = html
  linkExternalMedia(area)
  expect(area.textContent).toBe(text)
  if (address) expect(area.querySelector('a')?.href).toBe(address)
  expect(area.querySelectorAll('img')).toHaveLength(text ? 0 : 1)
})

it('shows external media after a tap', () => {
  const foreign = '<p><img src="https://evil.example/?read=1"></p><video poster="//evil.example/x"></video>'
  const own = '<img src="http://server/files/b96568939d2131fabf1ebc8a2310313f_10x10.png"><img src="/a.png">'
  const area = document.createElement('div')
  area.innerHTML = foreign + own
  blockExternalMedia(area)
  expect(area.innerHTML).not.toContain('evil')
  expect(area.innerHTML).toContain(own)
  area.querySelector('button')!.click()
  expect(area.innerHTML).toBe(foreign + own)
})

it('loads stored pictures from the current address of the server', () => {
  const signedIn = useSignedIn()
  signedIn.setBase({ ...signedIn.base, urlPrefix: 'http://here' } as SessionRecord)
  const picture = (host: string) => `<img src="${host}/files/b96568939d2131fabf1ebc8a2310313f_10x10.png">`
  for (const host of ['http://10.0.0.7:5180', 'https://office.example', ''])
    expect(sanitizeHtml(picture(host))).toBe(picture('http://here'))
  expect(sanitizeHtml('<img src="https://elsewhere.example/a.png">')).toContain('elsewhere.example')
})
