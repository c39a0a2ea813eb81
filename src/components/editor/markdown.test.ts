import { expect, it } from 'vitest'
import { loadMarkdownParser } from './markdown'

it.each([
  ['先看**“报价”**再说', '<p>先看<strong>“报价”</strong>再说</p>'],
  ['- **注意：**请看', '<ul>\n<li><strong>注意：</strong>请看</li>\n</ul>'],
  ['***三***和**两 *斜* 个**', '<p><em><strong>三</strong></em>和<strong>两 <em>斜</em> 个</strong></p>'],
  ['`**注意：**请看`，2 ** 3 ** 4', '<p><code>**注意：**请看</code>，2 ** 3 ** 4</p>'],
  ['- [ ] 待办\n- [x] 完成', '<ul>\n<li>☐ 待办</li>\n<li>☑ 完成</li>\n</ul>'],
  ['一行\n又一行', '<p>一行<br>又一行</p>'],
])('converts %s', async (text, html) => {
  const { blocksOf, htmlOf } = await loadMarkdownParser()
  expect(blocksOf(text).map(htmlOf).join('').trim()).toBe(html)
})
