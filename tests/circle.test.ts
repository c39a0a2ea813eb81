import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { openTab, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

const tap = (phone: Page, name: string) =>
  top(phone).getByRole('button', { name, exact: true }).first().click()
const card = (phone: Page, text: string) => top(phone).locator('article', { hasText: text })

/** Opens a phone at the business circle. */
async function phoneOf(userName: string) {
  const phone = await app.phoneOf(userName)
  await openTab(phone, '发现')
  await top(phone).getByText('商友圈').click()
  await card(phone, '求购静音手推车').waitFor()
  return phone
}

it('shows a post only to the selected friend and colleague, and comments only to its author', async () => {
  const { chat, people } = app.services
  chat.friends.befriend(people.byUserName('wujj').userCode, [people.byUserName('tangym').userCode])

  const wu = await phoneOf('wujj')
  await tap(wu, '发布动态')
  await waitForTitle(wu, '发布动态')
  await tap(wu, '发布')
  await top(wu).getByText('文字内容不能为空').waitFor()
  await top(wu).getByPlaceholder('这一刻的想法...').fill('想找两位朋友试用新的测试包')

  await tap(wu, '添加图片或视频')
  const chooser = wu.waitForEvent('filechooser')
  await wu.getByText('图片', { exact: true }).click()
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><rect width="40" height="30"/></svg>`
  await (
    await chooser
  ).setFiles({ name: '测试包.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(picture) })
  await top(wu).getByRole('button', { name: '移除图片1' }).waitFor()

  await top(wu).getByText('谁可以看').click()
  await waitForTitle(wu, '谁可以看')
  await top(wu).getByRole('radio', { name: '部分可见' }).click()
  await top(wu).getByText('选择的好友可见').click()
  await waitForTitle(wu, '选择好友')
  await tap(wu, '唐一鸣')
  await tap(wu, '确定（1人）')
  await waitForTitle(wu, '谁可以看')
  // Phones reload apps by themselves. The selected readers must not be lost.
  await wu.reload()
  await top(wu).getByRole('radio', { name: '部分可见', checked: true }).click()
  await top(wu).getByText('选择的公司部门同事可见').click()
  const popup = top(wu).locator('.van-popup').filter({ visible: true })
  await popup.getByPlaceholder('搜索姓名').fill('黄雅婷')
  await popup.getByRole('checkbox', { name: '黄雅婷' }).click()
  await popup.getByRole('button', { name: '确定(1)' }).click()
  await tap(wu, '完成')
  await top(wu).getByText('- 好友: 唐一鸣').waitFor()
  await top(wu).getByText('- 同事: 黄雅婷').waitFor()
  await tap(wu, '发布')
  await card(wu, '新的测试包').getByRole('button', { name: '图片1' }).waitFor()

  const [tang, huang, lin] = await Promise.all(['tangym', 'huangyt', 'linxm'].map(phoneOf))
  await card(huang, '新的测试包').waitFor()
  expect(await card(lin, '新的测试包').count()).toBe(0)

  await card(tang, '新的测试包').getByRole('button', { name: '点赞' }).click()
  await card(tang, '新的测试包').getByRole('button', { name: '点赞列表' }).waitFor()
  await card(tang, '新的测试包').getByRole('button', { name: '意向合作' }).click()
  await tang.getByPlaceholder('输入合作意向，即刻触达商机').fill('算我一个')
  await tang.keyboard.press('Escape')
  await tap(tang, '继续编辑')
  await tap(tang, '发送')
  await tang.getByText('评论成功').waitFor()

  await card(wu, '新的测试包').getByText('新的测试包').click()
  await waitForTitle(wu, '动态详情')
  await top(wu).getByText('算我一个').waitFor()
  await card(huang, '新的测试包').getByText('新的测试包').click()
  await waitForTitle(huang, '动态详情')
  await top(huang).getByText('新的测试包').waitFor()
  expect(await top(huang).getByText('算我一个').count()).toBe(0)

  // The other phones still show the post when it is deleted.
  await tap(wu, '更多')
  await wu.getByText('删除', { exact: true }).click()
  await card(wu, '求购静音手推车').waitFor()
  await card(wu, '新的测试包').waitFor({ state: 'detached' })
  await tap(huang, '点赞')
  await top(huang).getByText('内容不存在，或您无权查看').waitFor()
  expect(await top(huang).getByRole('button', { name: '点赞' }).count()).toBe(0)
  await top(huang).getByText('返回', { exact: true }).click()
  await card(huang, '求购静音手推车').waitFor()
  await card(huang, '新的测试包').waitFor({ state: 'detached' })
  expect(app.errors).toEqual([])
})
