import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { goBack, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

const tap = (phone: Page, name: string) =>
  top(phone).getByRole('button', { name, exact: true }).first().click()
const confirm = (phone: Page) => phone.getByRole('button', { name: '确定', exact: true }).last().click()

it('manages a group: a notice, a new member, a new owner, and the end', async () => {
  const { chat, people } = app.services
  const [lin, chen, sun] = ['linxm', 'chenyn', 'sunrx'].map(name => people.byUserName(name).userCode)
  const groupID = 'weekly-group'
  chat.groups.create(lin, { groupID, name: '周会', type: 'Work', memberIDs: [chen] })

  async function openGroup(userName: string) {
    const phone = await app.phoneOf(userName)
    await phone.goto(`${app.url}/subPackages/TUI-Chat/chat?conversationID=GROUP${groupID}`)
    await waitForTitle(phone, '周会')
    return phone
  }
  const a = await openGroup('linxm')
  const b = await openGroup('chenyn')

  await tap(a, '群聊信息')
  await waitForTitle(a, '周会 (2)')
  await top(a).getByText('群公告').click()
  await waitForTitle(a, '历史公告')
  await tap(a, '新增')
  await top(a).getByRole('textbox').fill('周五改到三点')
  await tap(a, '确定')
  await top(a).getByText('发布人：林小满').waitFor()
  await goBack(a)
  await top(a).getByText('周五改到三点').waitFor()
  await top(b).getByText('林小满发布了群公告：周五改到三点').waitFor()

  await tap(a, '添加')
  await waitForTitle(a, '选择联系人')
  await top(a).getByRole('button', { name: '选择联系人' }).first().click()
  await top(a).getByPlaceholder('搜索').waitFor()
  // Current members can't be deselected.
  await top(a).getByRole('button', { name: '陈一诺', pressed: true }).click()
  await top(a).getByPlaceholder('搜索').fill('孙若溪')
  await top(a).getByRole('button', { name: '孙若溪', pressed: false }).click()
  await tap(a, '确定')
  await waitForTitle(a, '周会 (3)')
  await top(b).getByText('孙若溪加入群聊').waitFor()
  const c = await openGroup('sunrx')

  await tap(a, '退出群组')
  await a.getByText('请先转让群主~').waitFor()
  await top(a).getByText('群主管理权转让').click()
  await waitForTitle(a, '选择新群主')
  await tap(a, '陈一诺')
  await confirm(a)
  await waitForTitle(a, '周会 (3)')
  await top(a).getByText('解散群组').waitFor({ state: 'detached' })
  await top(b).getByText('陈一诺成为新群主').waitFor()

  await tap(b, '群聊信息')
  await tap(b, '移除')
  await waitForTitle(b, '聊天成员(3)')
  await tap(b, '孙若溪')
  await tap(b, '删除(1)')
  await confirm(b)
  await waitForTitle(b, '周会 (2)')
  await top(c).getByText('你已不在该群聊中').waitFor()
  await goBack(a)
  await top(a).getByText('孙若溪被移出群聊').waitFor()

  await tap(b, '解散群组')
  await b.locator('.van-popup').getByText('解散群组').click()
  await b.waitForURL('**/pages/tabbar/tabbar')
  await top(b).getByText('周会').waitFor({ state: 'detached' })
  await top(a).getByText('你已不在该群聊中').waitFor()
  await a.goto(`${app.url}/subPackages/TUI-Chat/chat?conversationID=@TIM%23SYSTEM`)
  await top(a).getByText('群：周会 已被陈一诺解散').waitFor()
  await c.goto(`${app.url}/subPackages/TUI-Chat/chat?conversationID=@TIM%23SYSTEM`)
  await top(c).getByText('被管理员陈一诺踢出群组：周会').waitFor()
  expect(chat.groups.list(sun)).not.toContainEqual(expect.objectContaining({ groupID }))
  expect(app.errors).toEqual([])
})

it('creates a group from the chat with one person', async () => {
  const phone = await app.phoneOf('chenyn')
  await app.openChat(phone, 'zhaozx')
  // Blocks taps: a second one could open the question twice.
  const loading = phone.getByText('加载中', { exact: true })
  await phone.route('**/getGroupId', route => loading.waitFor().then(() => route.continue()))
  await tap(phone, '快速创建群聊')
  await confirm(phone)
  await top(phone).getByText('赵子轩,陈一诺...群聊').first().waitFor()
})

it('shows a conflict when the introduction of a group was changed on another phone', async () => {
  const { chat, people } = app.services
  const group = { groupID: 'new', name: '新人', type: 'Work', memberIDs: [] }
  chat.groups.create(people.byUserName('linxm').userCode, group)
  async function write(text: string) {
    const phone = await app.phoneOf('linxm')
    await phone.goto(`${app.url}/subPackages/TUI-Chat/group-introduction?groupId=new`)
    await top(phone).getByRole('textbox').fill(text)
    return phone
  }
  const [one, other] = [await write('每周一培训'), await write('每周二培训')]
  await tap(one, '确定')
  await one.waitForURL('**/pages/tabbar/tabbar')
  await tap(other, '确定')
  await other.getByText('他人的内容：每周一培训').waitFor()
  expect(await top(other).getByRole('textbox').inputValue()).toBe('每周二培训')
})
