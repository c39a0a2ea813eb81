import { afterAll, expect, it } from 'vitest'
import { TYPES } from '@/chat/client/types'
import { drag, openTab, startApp, top } from './app'
import { addStaff, newStaffCount } from './largeCompany'

const app = await startApp()
afterAll(app.close)

const userOf = (userName: string) => app.services.people.byUserName(userName)
const write = (from: string, to: string, text: string) =>
  app.services.chat.threads.append({
    ID: text,
    from: userOf(from).userCode,
    to: userOf(to).userCode,
    conversationType: TYPES.C2C,
    type: TYPES.TEXT,
    payload: { text },
  })

it('moves a conversation up and counts its unread messages until they are read', async () => {
  const phone = await app.phoneOf('linxm')
  const row = top(phone).locator('li').filter({ hasText: '黄雅婷' })
  const badge = row.locator('.unread')
  const total = top(phone).getByRole('tab', { name: '消息' })
  const unreadCount = async () => Number(/\d+/.exec(await total.innerText())?.[0] ?? 0)
  await expect.poll(unreadCount).toBeGreaterThan(0)
  await row.waitFor()
  const before = await unreadCount()
  expect(await badge.count()).toBe(0)

  for (const text of ['演示改到周四', '地点不变']) write('huangyt', 'linxm', text)
  await row.getByText('地点不变').waitFor()
  expect(await badge.innerText()).toBe('2')
  expect(await top(phone).locator('li').first().innerText()).toContain('黄雅婷')
  expect(await unreadCount()).toBe(before + 2)

  await row.click()
  await top(phone).getByText('演示改到周四').waitFor()
  await phone.goBack()
  await badge.waitFor({ state: 'detached' })
  expect(await unreadCount()).toBe(before)
  expect(app.errors).toEqual([])
})

it('moves no conversation under a finger, so that the tap opens the right one', async () => {
  const phone = await app.phoneOf('zhaozx')
  const first = top(phone).locator('li').first()
  write('mawj', 'zhaozx', '请补一下考勤')
  await first.getByText('请补一下考勤').waitFor()
  const total = top(phone).getByRole('tab', { name: '消息' })
  const before = await total.innerText()

  // The finger moves a little: otherwise a chat or a menu could open.
  const finger = await drag(phone, 187, 440, 400)
  write('hejs', 'zhaozx', '会议室订好了')
  await expect.poll(() => total.innerText()).not.toBe(before)
  expect(await first.innerText()).toContain('请补一下考勤')
  await finger.lift()
  await first.getByText('会议室订好了').waitFor()

  // Further down, the rows stay in place when another conversation moves to the top.
  await phone.setViewportSize({ width: 375, height: 400 })
  await (await drag(phone, 187, 330, 300, 200, 90)).lift()
  const lastRow = top(phone).locator('li').last()
  const placeOfLast = async () => (await lastRow.boundingBox())!.y
  await expect.poll(placeOfLast).toBeLessThan(400)
  const place = await placeOfLast()
  const former = await total.innerText()
  write('sunrx', 'zhaozx', '接口文档更新了')
  await expect.poll(() => total.innerText()).not.toBe(former)
  expect(await placeOfLast()).toBe(place)
})

it('pins and removes a conversation after a long press', async () => {
  const phone = await app.phoneOf('zhaozx')
  const rows = top(phone).locator('li')
  const act = async (action: string) => {
    await rows.filter({ hasText: '陈一诺' }).click({ delay: 700 })
    await top(phone).locator('.van-popup').getByText('陈一诺').waitFor()
    await top(phone).getByText(action, { exact: true }).click()
  }
  // Any other conversation may be first, since notices depend on the time of day.
  const others = rows.first().filter({ hasNotText: '陈一诺' })
  await others.waitFor()
  await act('置顶')
  await rows.first().getByText('陈一诺').waitFor()
  await act('取消置顶')
  await others.waitFor()
  await act('删除')
  await rows.filter({ hasText: '陈一诺' }).waitFor({ state: 'detached' })
  expect(phone.url()).toContain('tabbar')
})

it('finds colleagues, friends and groups', async () => {
  app.services.chat.friends.befriend(userOf('linxm').userCode, [userOf('tangym').userCode])
  const phone = await app.phoneOf('linxm')
  const title = (name: string) => top(phone).getByRole('heading', { name }).waitFor()
  const search = top(phone).locator('header').getByPlaceholder('搜索')
  await top(phone).getByText('客户端小组').waitFor()
  for (const [text, name] of [
    ['sunruo', '孙若溪'],
    ['唐一', '唐一鸣'],
  ]) {
    await search.fill(text)
    await top(phone).locator('.results').getByText(name).click()
    await title(name)
    await phone.goBack()
  }
  await search.fill('小组')
  await search.press('Enter')
  await top(phone).locator('.van-popup').getByText('客户端小组').click()
  await title('客户端小组')
  expect(app.errors).toEqual([])
})

it('shows the company in the contacts of a user without conversations', async () => {
  const phone = await app.phoneOf('shenyue')
  await openTab(phone, '通讯录')
  await top(phone).getByRole('heading', { name: '晨光科技' }).waitFor()
})

it('sends no requests while a tab is idle', async () => {
  const phone = await app.phoneOf('linxm')
  for (const tab of ['通讯录', '工作台', '发现', '我', '消息']) {
    await openTab(phone, tab)
    await phone.waitForTimeout(1500)
    const asked: string[] = []
    const note = (request: { url: () => string }) => asked.push(request.url())
    phone.on('request', note)
    await phone.waitForTimeout(500)
    phone.off('request', note)
    expect(asked, tab).toEqual([])
  }
})

it("finds a colleague's card in a large company", async () => {
  addStaff(app.services)
  const phone = await app.phoneOf('linxm')
  await openTab(phone, '通讯录')
  const contacts = top(phone).locator('.tab').nth(1)
  await contacts.getByRole('button', { name: `市场部 (${newStaffCount + 3})` }).click()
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

it("shows the user's profile, and saves the share code as a picture", async () => {
  const phone = await app.phoneOf('linxm')
  await openTab(phone, '我')
  const profileTab = top(phone).locator('.tab').nth(4)
  for (const text of ['13800000002', '晨光科技', '研发中心—研发总监', '版本V2.2.0'])
    await profileTab.getByText(text).waitFor()
  const { people } = app.services
  people.accounts.change(people.byUserName('linxm').userId, { postName: '技术总监' })
  await phone.reload()
  await openTab(phone, '我')
  await profileTab.getByText('研发中心—技术总监').waitFor()
  expect(await profileTab.getByText('服务市场').count()).toBe(0)
  await profileTab.getByRole('button', { name: '版本号' }).click()
  await phone.getByText('已经是最新版本').waitFor()

  await profileTab.getByRole('button', { name: '我的分享码' }).click()
  const code = top(phone).getByRole('img', { name: '我的分享码' })
  const saved = phone.waitForEvent('download')
  await code.click({ delay: 700 })
  expect((await saved).suggestedFilename()).toBe('我的分享码.png')
  await phone.getByText('成功保存在相册').waitFor()
  await phone.waitForURL('**/pages/tabbar/tabbar')
})
