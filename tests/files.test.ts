import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { goBack, startApp, top } from './app'
import { openFlakyProxy } from './flakyProxy'

const app = await startApp()
const folder = mkdtempSync(join(tmpdir(), 'files-'))
afterAll(async () => {
  await app.close()
  rmSync(folder, { recursive: true })
})

const codeOf = (userName: string) => app.services.people.byUserName(userName).userCode

/** Data of the files and links in the latest messages of a chat. */
const sent = (userName: string, other: string) =>
  app.services.chat.threads
    .history(codeOf(userName), `C2C${codeOf(other)}`, '')
    .messageList.flatMap(({ payload }) =>
      'data' in payload ? [JSON.parse(payload.data) as Record<string, string>] : [],
    )

const tool = (phone: Page, name: string) => top(phone).getByRole('button', { name, exact: true })

async function choose(phone: Page, name: string, files: Parameters<Page['setInputFiles']>[1]) {
  const chooser = phone.waitForEvent('filechooser')
  await tool(phone, name).click()
  await (await chooser).setFiles(files)
}

it('sends nine photos, one of them after a failure, a long video over a slow connection, and a location', async () => {
  const proxy = await openFlakyProxy(Number(new URL(app.url).port))
  const lin = await app.phoneOf('linxm', `http://127.0.0.1:${proxy.port}`)
  const chen = await app.phoneOf('chenyn')
  await lin.context().grantPermissions(['geolocation'])
  await lin.context().setGeolocation({ latitude: 31.2304, longitude: 121.4737 })
  await app.openChat(lin, 'chenyn')
  await app.openChat(chen, 'linxm')
  await tool(lin, '更多').click()

  const buffer = await chen.screenshot()
  const photo = (number: number) => ({ name: `${number}.png`, mimeType: 'image/png', buffer })
  let uploads = 0
  await lin.route('**/storage/v1/uploadAvatar', route =>
    ++uploads === 8 ? route.fulfill({ json: { code: 1001, msg: '图片无法识别' } }) : route.continue(),
  )
  await choose(lin, '发送图片', [1, 2, 3, 4, 5, 6, 7, 8, 9].map(photo))
  await lin.getByText('图片无法识别').waitFor()
  const names = () => sent('chenyn', 'linxm').map(({ fileName }) => fileName)
  const eight = [1, 2, 3, 4, 5, 6, 7, 9].map(number => `${number}.png`)
  await expect.poll(names).toEqual(eight)
  const again = top(lin).getByText('发送失败，点击重发')
  for (let starts = 0; starts < 2; starts++) {
    await lin.reload()
    await again.waitFor()
  }
  await again.click()
  await expect.poll(names).toEqual([...eight, '8.png'])
  expect(sent('chenyn', 'linxm').at(-1)!.filePath).toMatch(/\/files\//)
  await lin.unroute('**/storage/v1/uploadAvatar')
  await tool(lin, '更多').click()

  const video = join(folder, '巡检.mp4')
  writeFileSync(video, '')
  truncateSync(video, 50 * 1024 * 1024)
  proxy.limitRate(2 * 1024 * 1024)
  await choose(lin, '发送视频', video)
  await top(lin)
    .getByText(/^[1-9]\d?% ×/)
    .waitFor()
  proxy.limitRate(Infinity)
  await expect.poll(names).toContain('巡检.mp4')
  // The file is also listed in the folder of the chat.
  await expect
    .poll(() => sent('chenyn', 'linxm').at(-1))
    .toMatchObject({ fileId: expect.stringMatching(/\d/) })

  await tool(lin, '位置').click()
  await lin.getByText('发送位置').click()
  const address = top(lin).getByPlaceholder('请输入详细地址')
  await expect.poll(() => address.inputValue()).toBe('上海市黄浦区')
  await address.fill('人民大道 200 号')
  await top(lin).getByText('确定').click()
  await expect
    .poll(() => sent('chenyn', 'linxm').at(-1)?.link)
    .toMatch(/poiname=人民大道 200 号&lat=31\.228\d+&lon=121\.478\d+&/)
  expect(app.errors).toEqual([])
  proxy.close()
})

it('adds a document to the folder of the chat, from which the other person opens and sends it', async () => {
  const [lin, wu] = [await app.phoneOf('linxm'), await app.phoneOf('wujj')]
  await app.openChat(lin, 'wujj')
  await app.openChat(wu, 'linxm')
  await tool(lin, '更多').click()
  await lin.route('**/system/list/addFile', route => route.abort(), { times: 1 })
  await choose(lin, '文件', { name: '方案.docx', mimeType: '', buffer: Buffer.from('...') })
  const places = () => sent('wujj', 'linxm').map(({ fileId }) => fileId)
  await expect.poll(places).toEqual([expect.stringMatching(/\d/)])

  await tool(wu, '在线编辑').click()
  await wu.frameLocator('iframe').getByText('方案.docx').first().waitFor()
  await goBack(wu)

  await tool(wu, '更多').click()
  await tool(wu, '云盘').click()
  await top(wu).getByRole('checkbox', { name: '方案.docx' }).click()
  await tool(wu, '发送').click()
  await expect.poll(places).toHaveLength(2)
  expect(new Set(places()).size).toBe(1)
  expect(app.errors).toEqual([])
})
