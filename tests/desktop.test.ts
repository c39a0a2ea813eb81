import { afterAll, expect, it } from 'vitest'
import { startApp, top } from './app'

const app = await startApp()
afterAll(app.close)

it('supports a mouse in cards, pickers and the editor, and shows a minimized call', async () => {
  const phone = await app.phoneOf('linxm')
  const context = await app.browser.newContext({
    storageState: await phone.context().storageState(),
    viewport: { width: 1400, height: 860 },
    locale: 'zh-CN',
  })
  const desk = await context.newPage()
  await desk.goto(`${app.url}/knowledge_packages/knowledge/memo/index`)
  const memo = top(desk).getByRole('button', { name: '启明医疗演示要带的东西' })
  await memo.hover()
  await desk.mouse.down()
  await desk.mouse.move(500, 284, { steps: 5 })
  await desk.mouse.up()
  await top(desk).getByRole('button', { name: '删除' }).last().click()
  await memo.waitFor({ state: 'detached' })

  await desk.goto(`${app.url}/subPackages/upcoming/create-upcoming`)
  await top(desk).getByRole('button', { name: '截止时间' }).click()
  const years = top(desk).locator('.van-picker-column').first()
  const chosen = years.locator('.van-picker-column__item--selected')
  const year = Number.parseInt(await chosen.innerText())
  await years.hover()
  await desk.mouse.wheel(0, 100)
  await expect.poll(() => chosen.innerText()).toBe(`${year + 1}年`)

  // A triple click selects one paragraph, without the start of the next.
  await desk.goto(`${app.url}/common_packages/newEditor/index`)
  const lines = top(desk).locator('.ProseMirror p')
  await lines.click()
  await desk.keyboard.type('first\nsecond')
  await lines.first().click({ clickCount: 3 })
  await desk.keyboard.type('new')
  expect(await lines.allInnerTexts()).toEqual(['new', 'second'])

  // The editor gets the focus back after a file dialog. A selected picture stays when something is inserted.
  const chooser = desk.waitForEvent('filechooser')
  await top(desk).getByRole('button', { name: '图片' }).click()
  await desk.getByRole('radio', { name: '本地选取' }).click()
  const buffer = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100"/>')
  await (await chooser).setFiles({ name: 'chart.svg', mimeType: 'image/svg+xml', buffer })
  const picture = top(desk).locator('.ProseMirror-focused img')
  await picture.waitFor()
  await desk.keyboard.type('the ')
  await picture.click()
  await top(desk).getByRole('button', { name: '引用' }).click()
  expect(await lines.allInnerTexts()).toEqual(['new', '引用', 'the second'])
  await picture.click()
  await top(desk).getByRole('button', { name: '文本' }).click()
  await desk.keyboard.type('caption')
  expect(await lines.allInnerTexts()).toEqual(['new', 'caption', '引用', 'the second'])

  const chen = await app.phoneOf('chenyn')
  await app.openChat(chen, 'linxm')
  await top(chen).getByRole('button', { name: '更多', exact: true }).click()
  await top(chen).getByRole('button', { name: '语音通话' }).click()
  await desk.getByRole('button', { name: '缩小通话' }).click()
  await desk.getByRole('button', { name: '回到通话' }).click()
  await desk.getByRole('button', { name: '拒绝' }).click()
  expect(app.errors).toEqual([])
})
