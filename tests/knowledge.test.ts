import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { articlesOf } from '../server/knowledge/articles'
import { openTab, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

const { people } = app.services
const popup = (phone: Page) => top(phone).locator('.van-popup').filter({ visible: true })

it('shares an article with a colleague, who likes and comments on it', async () => {
  const [lin, zhao] = await Promise.all([app.phoneOf('linxm'), app.phoneOf('zhaozx')])
  await openTab(lin, '工作台')
  await top(lin).getByRole('button', { name: '智库 团队的知识与经验' }).click()
  await waitForTitle(lin, '智库')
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
  await waitForTitle(zhao, '文章详情')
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

it('publishes an article for two colleagues only, after the auditor has passed it', async () => {
  const chen = await app.phoneOf('chenyn')
  await openTab(chen, '工作台')
  await top(chen).getByRole('button', { name: '智库 团队的知识与经验' }).click()
  await waitForTitle(chen, '智库')
  await top(chen).getByRole('button', { name: '新增' }).click()
  await waitForTitle(chen, '发布文章')
  await top(chen).getByPlaceholder('请输入标题').fill('断线重连的三种做法')
  await top(chen).getByRole('button', { name: '请填写内容' }).click()
  await top(chen).locator('[contenteditable=true]').fill('第一种最省电')
  await top(chen).getByRole('button', { name: '保存' }).click()
  await top(chen).getByText('第一种最省电').waitFor()
  await top(chen).getByRole('button', { name: '请选择标签类别' }).click()
  await popup(chen).getByRole('radio', { name: '经验' }).click()
  await top(chen).getByRole('radio', { name: '指定授权' }).click()
  const choose = async (field: string, ...names: string[]) => {
    await top(chen).getByRole('button', { name: field }).click()
    for (const name of names) {
      await popup(chen).getByPlaceholder('搜索姓名').fill(name)
      await popup(chen).getByRole('checkbox', { name }).click()
    }
    await popup(chen).getByRole('button', { name: '确定' }).click()
  }
  await choose('请选择授权用户', '赵子轩', '孙若溪')
  await choose('请选择必看用户', '赵子轩')
  await top(chen).getByRole('button', { name: '发布', exact: true }).click()
  await waitForTitle(chen, '智库')

  // The auditor rejects the article from the chat.
  const lin = await app.phoneOf('linxm')
  await app.openChat(lin)
  const cards = top(lin).locator('.notice-card', { hasText: '断线重连' })
  await cards.getByRole('button', { name: '查看详情' }).click()
  await top(lin).getByRole('button', { name: '拒绝' }).click()
  await popup(lin).getByPlaceholder('请输入原因').fill('请补充数据')
  await popup(lin).getByRole('button', { name: '确认' }).click()
  await cards.getByText('审核状态：已拒绝').waitFor()

  await top(chen).getByRole('tab', { name: '我的' }).click()
  await top(chen).getByRole('tab', { name: '审核不通过' }).click()
  await top(chen).getByText('审核不通过：请补充数据').waitFor()
  await top(chen).getByRole('button', { name: '断线重连的三种做法' }).click()
  await top(chen).getByText('原因：请补充数据').waitFor()
  await top(chen).getByRole('button', { name: '编辑' }).click()
  await waitForTitle(chen, '编辑文章')
  await top(chen).getByPlaceholder('请输入标题').fill('断线重连的三种做法，附耗电数据')
  await top(chen).getByRole('button', { name: '确定' }).click()
  await waitForTitle(chen, '文章详情')
  await top(chen).getByText('审核中', { exact: true }).waitFor()
  const address = new URL(chen.url())

  await cards.last().getByRole('button', { name: '查看详情' }).click()
  await top(lin).getByRole('button', { name: '通过' }).click()
  await popup(lin).getByRole('button', { name: '确定' }).click()
  await cards.getByText('审核状态：已通过').waitFor()

  const zhao = await app.phoneOf('zhaozx')
  await app.openChat(zhao)
  const task = top(zhao).locator('.notice-card', { hasText: '请阅读《断线重连的三种做法，附耗电数据》' })
  await task.getByText('系统自动提醒').click()
  await top(zhao).getByText('第一种最省电').waitFor()

  // Others can't open the address, nor find the article by a question.
  const wu = await app.phoneOf('wujj')
  await wu.goto(new URL(address.pathname + address.search, wu.url()).href)
  await wu.getByText('该内容不存在或您无权查看').waitFor()
  const user = (name: string) => people.user(people.byUserName(name).userId)!
  const found = async (name: string) =>
    (await app.services.search.find('断线重连', user(name))).map(({ title }) => title)
  expect(await found('sunrx')).toContain('断线重连的三种做法，附耗电数据')
  expect(await found('wujj')).not.toContain('断线重连的三种做法，附耗电数据')
  expect(app.errors).toEqual([])
})

it('shows notes exactly as they were typed, and withdraws articles', async () => {
  const lin = await app.phoneOf('linxm')
  await lin.goto(new URL('/knowledge_packages/knowledge/memo/index', lin.url()).href)
  await top(lin).getByRole('button', { name: '新增' }).click()
  await popup(lin).getByPlaceholder('请输入标题').fill('价格')
  await popup(lin).getByPlaceholder('请输入内容').fill('a<b\n两天 <i>内</i>回复')
  await popup(lin).getByRole('button', { name: '确定' }).click()
  await top(lin).getByRole('button', { name: '价格' }).click()
  await waitForTitle(lin, '文章详情')
  expect(await top(lin).getByText('a<b').innerText()).toBe('a<b\n两天 <i>内</i>回复')
  await top(lin).getByRole('button', { name: '编辑' }).click()
  await top(lin).getByPlaceholder('请输入标题').fill('价格表')
  await top(lin).getByRole('button', { name: '暂存' }).click()
  await top(lin).getByRole('heading', { name: '价格表' }).waitFor()
  expect(articlesOf(app.services).records.find({ where: { title: '价格表' } })?.status).toBe(0)

  await lin.goto(new URL('/knowledge_packages/knowledge/release/index', lin.url()).href)
  await top(lin).getByRole('checkbox', { name: '选择面试提问清单' }).click()
  await top(lin).getByRole('button', { name: '下架' }).click()
  await top(lin).getByRole('tab', { name: '已下架(2)' }).click()
  await top(lin).getByText('面试提问清单').waitFor()
  expect(app.errors).toEqual([])
})
