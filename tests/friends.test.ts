import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { goBack, openTab, sendText, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

const tap = (phone: Page, name: string) =>
  top(phone).getByRole('button', { name, exact: true }).first().click()

async function openFriends(phone: Page) {
  await phone.goto(`${app.url}/pages/tabbar/tabbar`)
  await openTab(phone, '通讯录')
  await top(phone).getByText('我的好友').click()
  await phone.waitForURL('**/friend-list/friends')
}

it('lets people of two companies become friends and chat, until one blocks the other', async () => {
  const chen = await app.phoneOf('chenyn')
  const tang = await app.phoneOf('tangym')
  const { phonenumber = '' } = app.services.people.byUserName('tangym')

  await openFriends(chen)
  await tap(chen, '添加好友')
  await chen.getByText('搜索用户').click()
  await top(chen).getByPlaceholder('请输入用户手机号查询').fill(phonenumber)
  await tap(chen, '搜索')
  await top(chen).getByText('所属公司：海川商贸').click()
  await top(chen).getByPlaceholder('请输入验证信息').fill('我是晨光的陈一诺')
  await tap(chen, '确认')
  await chen.waitForURL('**/friend-list/friends')
  expect(await top(chen).getByText('唐一鸣').count()).toBe(0)

  await openFriends(tang)
  await top(tang).getByText('新的朋友').click()
  await top(tang).getByText('陈一诺').click()
  await top(tang).getByText('我是晨光的陈一诺').waitFor()
  await tap(tang, '同意')
  await top(tang).getByText('查询为空').waitFor()
  await goBack(tang)
  await top(tang).getByText('陈一诺', { exact: true }).waitFor()

  await top(chen).getByText('唐一鸣').click()
  await top(chen).getByText('设置备注').click()
  await chen.getByPlaceholder('请输入内容').fill('海川小唐')
  await chen.getByRole('button', { name: '确认' }).click()
  await top(chen).getByText('(海川小唐)').waitFor()
  await tap(chen, '发消息')
  await waitForTitle(chen, '海川小唐')
  await sendText(chen, '报价单收到了吗')
  await top(chen).getByText('报价单收到了吗').waitFor()

  const window = await chen.context().newPage()
  await window.goto(`${app.url}/tui_group_packages/group/new-create-group`)
  for (const name of ['海川小唐', '赵子轩', '林小满']) {
    await top(window).getByPlaceholder('输入好友名称').fill(name)
    await top(window).getByRole('button', { name, pressed: false }).click()
  }
  await tap(window, '确定（3人）')
  await window.getByPlaceholder('请输入群名称').fill('海川报价')
  await window.getByRole('button', { name: '确认' }).click()
  await window.waitForURL('**/pages/tabbar/tabbar')

  await tang.goto(`${app.url}/friend_packages/friend-list/group-list`)
  await top(tang).getByText('海川报价').waitFor()
  await tang.goto(`${app.url}/friend_packages/friend-list/frequent-friends`)
  await top(tang).getByText('陈一诺').click()
  await top(tang).getByText('报价单收到了吗').waitFor()

  await goBack(chen)
  await top(chen).getByText('加入黑名单').click()
  await top(chen).getByRole('button', { name: '移除黑名单' }).waitFor()
  await sendText(tang, '收到了')
  await tang.getByText('消息发送失败').waitFor()
  await goBack(chen)
  await top(chen).getByText('黑名单列表').click()
  await top(chen).getByText('唐一鸣').waitFor()
  expect(app.errors).toEqual([])
})
