import { afterAll, expect, it } from 'vitest'
import { startApp, top } from './app'

const app = await startApp()
afterAll(app.close)

it('offers a new version when the app starts, which users can skip', async () => {
  const phone = await app.phoneOf('chenyn')
  const newest = { version: '2.3.0', fileUrl: 'https://files.example/app.apk', content: '消息列表更快' }
  await phone.route('**/checkUpdateVersion*', route => route.fulfill({ json: { code: 1000, data: newest } }))
  await phone.context().route(newest.fileUrl, route => route.fulfill({ body: 'package' }))
  await phone.reload()

  await top(phone).getByText('发现新版本 2.3.0').waitFor()
  await top(phone).getByText('消息列表更快').waitFor()
  const browser = phone.waitForEvent('popup')
  await top(phone).getByText('立即更新').click()
  await (await browser).waitForURL(newest.fileUrl)
  await top(phone).getByText('以后再说').click()
  await phone.waitForURL('**/pages/tabbar/tabbar')
  expect(app.errors).toEqual([])
})
