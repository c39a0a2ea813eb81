import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { drag, startApp, waitForTitle, top } from './app'
import { addStaff, idsOfStaff } from './largeCompany'

const app = await startApp()
afterAll(app.close)

const list = '/subPackages/Work-order/index'

async function phoneOf(userName: string) {
  const phone: Page = await app.phoneOf(userName)
  const page = () => top(phone)
  const button = (name: string) => page().getByRole('button', { name, exact: true })
  const popup = phone.locator('.van-popup:not(.leaving):visible')
  return {
    phone,
    page,
    button,
    popup,
    card: (text: string) => page().getByRole('article').filter({ hasText: text }),
    seeText: (text: string) => phone.getByText(text, { exact: true }).last().waitFor(),
    open: (path: string) => phone.goto(app.url + path),
    /** Opens the last notice from the company with this hint. */
    async openNotice(hint: string) {
      await app.openChat(phone)
      await page().getByText(`提示：${hint}`).last().click()
      await waitForTitle(phone, '工单详情')
      await page().getByLabel('工单内容').waitFor()
    },
  }
}

it('sends a to-do to five people, of whom one completes it and another is reminded', async () => {
  const content = '核对三月的客户名单'
  const lin = await phoneOf('linxm')
  await lin.open('/subPackages/upcoming/choose-person')
  await lin.page().getByText('选择新的负责人').first().click()
  for (const name of ['陈一诺', '吴俊杰', '孙若溪', '周明远'])
    await lin.page().getByRole('button', { name, pressed: false }).click()
  await lin.phone.reload()
  await lin.page().getByRole('button', { name: '吴俊杰', pressed: true }).waitFor()
  await lin.phone.route('**/dict/data/list?*', route => route.abort(), { times: 1 })
  await lin.button('确定').click()
  await waitForTitle(lin.phone, '创建工单事项')
  await lin.button('加载失败，点击重试').click()
  await lin.page().getByRole('radio', { checked: true }).waitFor()
  await lin.page().getByRole('button', { name: '等4人' }).click()
  await waitForTitle(lin.phone, '选择用户')
  await lin.page().getByRole('button', { name: '赵子轩', pressed: false }).click()
  await lin.button('确定').click()
  await lin.page().getByText('等5人').waitFor()
  await lin.page().getByPlaceholder('添加工单内容').fill(content)
  await lin.button('截止时间').click()
  await lin.popup.getByRole('button', { name: '确认' }).click()
  await lin
    .page()
    .getByText(/ 截止$/)
    .waitFor()
  await lin.button('确定').click()
  await lin.seeText('新建工单成功')
  // The app goes back past the pages for selecting people.
  await lin.phone.waitForURL('**/pages/tabbar/tabbar')

  const chen = await phoneOf('chenyn')
  await chen.openNotice('您有新的工单')
  expect(await chen.page().getByLabel('工单内容').inputValue()).toBe(content)
  await chen.page().getByLabel('工单进度').click()
  await chen.popup.getByRole('radio', { name: '100%' }).click()
  await chen.button('保存').click()
  await chen.seeText('保存成功')

  await lin.openNotice('工单待复核')
  await lin.page().getByRole('radio').nth(4).click()
  await lin.button('复核').click()
  await lin.seeText('复核成功')
  await lin.page().getByRole('tab', { name: '已复核' }).waitFor()

  await lin.open(list)
  await lin
    .page()
    .getByRole('button', { name: /^未开始/ })
    .click()
  // Dragging scrolls the list of people, not the page.
  const people = lin.card(content).locator('.receivers')
  const swipe = async (direction: number) => {
    const { x, y } = (await people.boundingBox())!
    const finger = await drag(lin.phone, x + 60, ...[0, 60, 120].map(moved => y + 90 + direction * moved))
    await finger.lift()
    return people.evaluate(list => list.scrollTop > 0)
  }
  for (const direction of [-1, 1]) await expect.poll(() => swipe(direction)).toBe(direction < 0)
  const wu = lin.card(content).getByRole('listitem').filter({ hasText: '吴俊杰' })
  await wu.getByRole('button', { name: '提醒' }).click()
  // Without a text, the popup closes without a question.
  await lin.popup.getByRole('button', { name: '取消' }).click()
  await lin.popup.waitFor({ state: 'hidden' })
  await wu.getByRole('button', { name: '提醒' }).click()
  await lin.popup.getByPlaceholder('请输入提醒说明').fill('今天下班前要用')
  await lin.popup.getByRole('button', { name: '确定' }).click()
  await lin.seeText('提醒成功')
  const { page, openNotice } = await phoneOf('wujj')
  await openNotice('请尽快处理工单')
  expect(await page().getByLabel('工单内容').inputValue()).toBe(content)
  expect(app.errors).toEqual([])
})

it('turns a quick note into a work order, and cancels it for one person', async () => {
  const note = '旧手机打开会话要两秒'
  const chen = await phoneOf('chenyn')
  await chen.open(list)
  await chen
    .page()
    .getByRole('button', { name: /^未开始/ })
    .click()
  await chen.card(note).getByRole('button', { name: '转工单' }).click()
  await chen.popup.getByRole('button', { name: '转工单' }).click()
  await chen.seeText('请选择结束时间')
  await chen.popup.getByText('1天', { exact: true }).click()
  await chen.popup.getByRole('button', { name: '转工单' }).click()
  await chen.card(note).getByText('总时长：').waitFor()

  const zhao = chen.card(note).getByRole('listitem').filter({ hasText: '赵子轩' })
  await zhao.getByRole('button', { name: '取消工单' }).click()
  await chen.phone.getByText('确定取消吗？').waitFor()
  await chen.phone.route('**/agencyJobMergeList', route => setTimeout(() => void route.continue(), 500))
  await chen.phone.getByRole('button', { name: '取消工单', exact: true }).last().click()
  await chen.phone.getByText('确定取消吗？').waitFor({ state: 'detached' })
  // If the list changed after the dialog has closed, the next tap could hit the wrong person.
  expect(await zhao.getByText('已取消').count()).toBe(1)

  // Others can read comments on one person's part of the to-do.
  const lin = await phoneOf('linxm')
  await lin.openNotice('您有新的工单')
  await lin.open(list)
  await lin
    .page()
    .getByRole('button', { name: /^未开始/ })
    .click()
  const own = (phone: typeof lin) => phone.card(note).getByRole('listitem').filter({ hasText: '林小满' })
  await own(lin).getByRole('button', { name: '评论' }).click()
  await lin.card(note).getByLabel('评论', { exact: true }).last().fill('先从缓存查起')
  await lin.card(note).getByRole('button', { name: '发送' }).click()
  await lin.seeText('评论成功')
  await own(chen).getByRole('button', { name: '评论' }).click()
  await chen.card(note).getByText('先从缓存查起').waitFor()
  expect(app.errors).toEqual([])
})

it('reports on a to-do and reviews it, on the page to which periodic tasks link', async () => {
  const { db } = app.services
  const { id } = db
    .prepare(`select id from records where kind = 'task' and data like '%确认启明医疗演示%'`)
    .get() as { id: string }
  const page = `/subPackages/upcoming/detail?id=${id}-1`
  const [lin, huang] = [await phoneOf('linxm'), await phoneOf('huangyt')]
  await lin.open(page)
  async function report(from: string, to: string) {
    await lin.button(from).click()
    await lin.popup.getByRole('radio', { name: to }).click()
    await lin.button('确定').click()
  }
  // The response is lost, and the user restores the old value.
  const saving = '**/todos/v1/edit'
  await lin.phone.route(saving, route => route.fetch().then(() => route.abort()))
  await report('40%', '70%')
  await lin.seeText('网络异常')
  await lin.phone.unroute(saving)
  await report('70%', '40%')
  await lin.seeText('编辑成功')
  await lin.phone.reload()
  await report('40%', '70%')
  await lin.seeText('编辑成功')
  await lin.button('进行中').click()
  await lin.popup.getByRole('radio', { name: '已完成' }).click()
  await lin.button('确定').click()
  await lin.button('待复核').waitFor()

  await huang.open(page)
  await huang.button('100%').waitFor()
  await huang.page().getByRole('radio').nth(3).click()
  await huang.button('复核').click()
  await huang.seeText('复核成功')
  await huang.phone.waitForURL('**/pages/tabbar/tabbar')
  await lin.phone.reload()
  await lin.button('已完成').waitFor()
  expect(app.errors).toEqual([])
})

it('cancels a to-do for any of more people than a card shows at first', async () => {
  const { services } = app
  addStaff(services)
  const sender = services.people.byUserName('linxm').userId
  const [demandStartTime, demandEndTime] = [0, 1].map(days => new Date(Date.now() + days * 86_400_000))
  const reciever = idsOfStaff(services, 100).join()
  await fetch(`${app.url}/api/todos/v1/add`, {
    method: 'POST',
    headers: { Authorization: services.sessions.start(sender) },
    body: JSON.stringify({ content: '消防培训', sender, reciever, demandStartTime, demandEndTime }),
  })

  const { open, page, card, phone } = await phoneOf('linxm')
  await open(list)
  await page()
    .getByRole('button', { name: /^未开始/ })
    .click()
  await card('消防培训').getByRole('button', { name: '查看全部 100 位负责人' }).click()
  const next = card('消防培训').getByRole('listitem').filter({ hasText: '新同事51' })
  await next.getByRole('button', { name: '取消工单' }).click()
  await phone.getByRole('dialog').getByRole('button', { name: '取消工单' }).click()
  await next.getByText('已取消').waitFor()
})
