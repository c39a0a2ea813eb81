import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { articlesOf } from '../server/knowledge/articles'
import { publishingOf } from '../server/knowledge/publishing'
import { newArticle } from '../server/knowledge/requests'
import { openTab, startApp, title, top } from './app'

const app = await startApp()
afterAll(app.close)

const { people } = app.services
const popup = (phone: Page) => top(phone).locator('.van-popup').filter({ visible: true })

/** Puts an article of Sun's forward. */
function write(form: object) {
  const sun = people.user(people.called('sunrx').userId)!
  const [type] = articlesOf(app.services).typesNamed(sun, 'article', '报告')
  const article = newArticle.parse({ ...form, typeId: type.repositoryTypeId, scope: 1, status: 2 })
  publishingOf(app.services).save(sun, 'article', article)
}

it('shares an article with a colleague, who reads it and says so', async () => {
  const [lin, zhao] = await Promise.all([app.phoneOf('linxm'), app.phoneOf('zhaozx')])
  await openTab(lin, '工作台')
  await top(lin).getByRole('button', { name: '智库 团队的知识与经验' }).click()
  await title(lin, '智库')
  await top(lin).getByPlaceholder('搜索').fill('压测')
  await top(lin).getByRole('listitem').getByText('消息接口的压测报告').click()
  const card = top(lin).locator('article')
  await expect.poll(() => card.count()).toBe(1)
  await card.getByRole('button', { name: '分享', exact: true }).click()
  await popup(lin).getByPlaceholder('搜索姓名').fill('赵子轩')
  await popup(lin).getByRole('checkbox', { name: '赵子轩' }).click()
  await popup(lin).getByRole('button', { name: '确定' }).click()
  await lin.getByText('分享成功').waitFor()

  await app.openChat(zhao, 'linxm')
  await top(zhao).getByText('消息接口的压测报告').last().click()
  await title(zhao, '文章详情')
  await top(zhao).getByText('四台机器').waitFor()
  await top(zhao).getByRole('button', { name: '点赞', exact: true, pressed: false }).click()
  await top(zhao).getByRole('button', { name: '点赞', exact: true, pressed: true }).waitFor()
  await top(zhao).getByPlaceholder('请输入评论').fill('数字很清楚')
  await top(zhao).getByRole('button', { name: '发送' }).click()

  await card.getByRole('button', { name: '消息接口的压测报告' }).click()
  await top(lin).getByText('数字很清楚').waitFor()
  await top(lin).getByRole('button', { name: '点赞列表' }).click()
  await popup(lin).getByText('赵子轩').waitFor()
  expect(app.errors).toEqual([])
})

it('has an auditor decide from the chat, and says on the card how it ended', async () => {
  write({ title: '没有数据的结论', content: '<p>一切正常</p>' })
  const phone = await app.phoneOf('linxm')
  await app.openChat(phone)
  const card = top(phone).locator('.notice-card', { hasText: '没有数据的结论' })
  await card.getByRole('button', { name: '查看详情' }).click()
  await top(phone).getByRole('button', { name: '拒绝' }).click()
  await popup(phone).getByPlaceholder('请输入原因').fill('请补充数据')
  await popup(phone).getByRole('button', { name: '确认' }).click()
  await card.getByText('审核状态：已拒绝').waitFor()
  expect(app.errors).toEqual([])
})
