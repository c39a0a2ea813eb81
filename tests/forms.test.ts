import { afterAll, expect, it } from 'vitest'
import { back, startApp, title, top } from './app'

const app = await startApp()
afterAll(app.close)

it('keeps a form and its open editor over reloads, and asks before they are lost', async () => {
  const phone = await app.phoneOf('linxm')
  const page = () => top(phone)
  async function add() {
    await page().getByRole('button', { name: '新增', exact: true }).click()
    await title(phone, '新增工单')
  }
  const heading = page().getByPlaceholder('请输入标题')
  const text = page().getByRole('textbox', { name: '正文' })
  await phone.goto(`${app.url}/work_order_packages/list/newIndex`)
  await add()
  await heading.fill('机房巡检')
  await page().getByText('请填写内容').click()
  await text.fill('每周一次')
  await phone.reload()
  await text.getByText('每周一次').waitFor()
  await text.fill('每周两次')
  await phone.reload()
  await page().getByRole('button', { name: '保存' }).click()

  await title(phone, '新增工单')
  await page().getByText('每周两次').waitFor()
  expect(await heading.inputValue()).toBe('机房巡检')
  await phone.reload()
  await page().getByText('每周两次').waitFor()
  expect(await heading.inputValue()).toBe('机房巡检')

  await back(phone)
  await phone.getByText('离开后，修改的内容不会保留').waitFor()
  await phone.getByRole('button', { name: '离开', exact: true }).click()
  await phone.waitForURL('**/list/newIndex')
  await add()
  expect(await heading.inputValue()).toBe('')
  await back(phone)
  await phone.waitForURL('**/list/newIndex')
  expect(app.errors).toEqual([])
})
