import { afterAll, beforeAll, expect, it } from 'vitest'
import { startApp, top } from './app'
import { hire, staff } from './largeCompany'

let app: Awaited<ReturnType<typeof startApp>>
beforeAll(async () => {
  app = await startApp()
})
afterAll(() => app.close())

it('leads through a large company to the card of a colleague', async () => {
  hire(app.services)
  const phone = await app.phoneOf('linxm')
  await phone.getByRole('tab', { name: '通讯录' }).click()
  const contacts = top(phone).locator('.tab').nth(1)
  await contacts.getByRole('button', { name: `市场部 (${staff + 3})` }).click()
  await contacts.getByText('刘思远').waitFor()
  expect(await contacts.getByText('新同事').count()).toBeLessThan(60)

  const search = contacts.getByPlaceholder('搜索')
  await search.fill('   ')
  await contacts.getByText('刘思远').waitFor()
  await search.fill('13900001999')
  await contacts.getByText('新同事1999').click()
  await phone.waitForURL('**/user-basic/index**')
  await top(phone).getByText('新同事1999').first().waitFor()

  await phone.goBack()
  await search.fill('没有这个人')
  await contacts.getByText('查询为空').waitFor()
  await search.fill('')
  await contacts.getByText('刘思远').waitFor()
  expect(app.errors).toEqual([])
})

it('shows who is signed in, and shares them as a code', async () => {
  const phone = await app.phoneOf('linxm')
  await phone.getByRole('tab', { name: '我', exact: true }).click()
  const mine = top(phone).locator('.tab').nth(4)
  for (const text of ['13800000002', '晨光科技', '研发中心—研发总监', '版本V2.2.0'])
    await mine.getByText(text).waitFor()
  expect(await mine.getByText('服务市场').count()).toBe(0)
  await mine.getByRole('button', { name: '版本号' }).click()
  await phone.getByText('已经是最新版本').waitFor()

  await mine.getByRole('button', { name: '我的分享码' }).click()
  const code = top(phone).getByRole('img', { name: '我的分享码' })
  const saved = phone.waitForEvent('download')
  await code.click({ delay: 700 })
  expect((await saved).suggestedFilename()).toBe('我的分享码.png')
  await phone.getByText('成功保存在相册').waitFor()
  await phone.waitForURL('**/pages/tabbar/tabbar')
})
