import type { Locator, Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { noticesTo } from '../server/testing'
import { goBack, drag, openTab, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

/** Opens a phone at the list of targets. */
async function phoneOf(userName: string) {
  const phone = await app.phoneOf(userName)
  await openTab(phone, '工作台')
  await top(phone).getByText('目标', { exact: true }).click()
  await waitForTitle(phone, '目标计划2.0')
  const card = (name: string) => top(phone).locator('article', { hasText: name })
  const act = (name: string, action: string) => card(name).getByRole('button', { name: action }).click()
  return { phone, card, act }
}

interface TargetTexts {
  title: string
  head: string
  amounts?: string[]
  share?: string
  unit?: string
}

/** Fills in the form of a target or of one of its parts. */
async function write(phone: Page, form: Locator, { title, head, amounts = [], share, unit }: TargetTexts) {
  const popup = top(phone).locator('.van-popup').filter({ visible: true })
  await form.getByPlaceholder('请输入标题').fill(title)
  await form.getByText('请选择负责人').click()
  await popup.getByPlaceholder('搜索姓名').fill(head)
  await popup.getByRole('radio', { name: head }).click()
  await popup.first().waitFor({ state: 'detached' })
  if (unit) {
    await form.getByRole('button', { name: 'RMB' }).first().click()
    await popup.getByText(unit, { exact: true }).click()
  }
  for (const [index, amount] of amounts.entries())
    await form.getByPlaceholder('请输入目标').nth(index).fill(amount)
  if (share) await form.getByPlaceholder('请输入份额').fill(share)
  await form.getByText('请输入内容').click()
  await top(phone).getByRole('textbox', { name: '正文' }).fill(`${title}的说明`)
  await top(phone).getByRole('button', { name: '保存' }).click()
  await form.getByText(`${title}的说明`).waitFor()
}

const save = (phone: Page) => top(phone).getByRole('button', { name: '确定' }).click()

it('divides a target between people, in two units, and adds up their progress', async () => {
  const lin = await phoneOf('linxm')
  await top(lin.phone).getByRole('button', { name: '新增' }).click()
  await waitForTitle(lin.phone, '新增目标计划')
  const forms = (phone: Page) => top(phone).locator('form > section')
  const rootForm = forms(lin.phone).first()
  for (const [day, year] of [
    ['开始时间', 0],
    ['结束时间', 1],
  ] as const) {
    await rootForm.getByRole('button', { name: day }).click()
    const wheel = top(lin.phone).getByRole('button', { name: `${new Date().getFullYear() + year}年` })
    await wheel.dispatchEvent('click')
    await top(lin.phone).getByRole('button', { name: '确认' }).click()
    await rootForm.getByRole('button', { name: day }).waitFor({ state: 'detached' })
  }
  await write(lin.phone, rootForm, { title: '年度续约', head: '林小满', amounts: ['1000', '1200', '1500'] })
  for (const [index, part] of [
    { title: '大客户', head: '陈一诺', share: '10' },
    { title: '回访', head: '孙若溪', unit: 'PCS', amounts: ['10', '12', '15'], share: '40' },
  ].entries()) {
    await top(lin.phone).getByRole('button', { name: '分解', exact: true }).click()
    await write(lin.phone, forms(lin.phone).nth(index + 1), part)
  }
  await forms(lin.phone).nth(1).getByPlaceholder('请输入份额').fill('60')
  // Clicks without a touch: on iPhones, the focus stays in the field when a button is tapped.
  await top(lin.phone).getByRole('button', { name: '确定' }).dispatchEvent('click')
  await lin.card('大客户').getByText('600(RMB)').waitFor()

  const chen = await phoneOf('chenyn')
  await chen.act('大客户', '编辑')
  await top(chen.phone).getByRole('button', { name: '分解', exact: true }).click()
  await write(chen.phone, forms(chen.phone).nth(1), { title: '华东续约', head: '赵子轩', amounts: ['307'] })
  await save(chen.phone)
  await chen.card('华东续约').getByText('层级：3级').waitFor()
  // The amount as entered, not rounded to 51.17 % of 600.
  await chen.card('华东续约').getByText('307(RMB)').waitFor()

  const zhao = await phoneOf('zhaozx')
  await zhao.act('华东续约', '进度更新')
  await top(zhao.phone).getByPlaceholder('请输入本次完成').fill('310')
  await zhao.phone.goBack()
  await top(zhao.phone).getByRole('button', { name: '继续编辑' }).click()
  await save(zhao.phone)
  await zhao.phone.getByText('更新成功').waitFor()
  await zhao.card('华东续约').getByText('0(RMB) / 0%').waitFor()

  await top(chen.phone).getByPlaceholder('搜索').fill('续约')
  await top(chen.phone).getByPlaceholder('搜索').press('Enter')
  await chen.card('华东续约').getByRole('button', { name: '进度列表 1' }).click()
  await top(chen.phone).getByRole('button', { name: '通过', exact: true }).click()
  await top(chen.phone).getByText('确认通过吗？').waitFor()
  await top(chen.phone).locator('.question').getByRole('button', { name: '确定' }).click()
  await top(chen.phone).locator('article').getByText('已通过').waitFor()
  await goBack(chen.phone)
  await chen.card('华东续约').getByRole('button', { name: '进度列表', exact: true }).waitFor()

  const sun = await phoneOf('sunrx')
  for (const { phone, card } of [lin, chen, zhao, sun]) {
    await phone.reload()
    await card('华东续约').getByText('310(RMB) / 100.98%').waitFor()
    await card('华东续约').getByText('已达标').waitFor()
    await card('大客户').getByText('310(RMB) / 51.67%').waitFor()
    await card('回访').getByText('0(PCS)', { exact: true }).waitFor()
    await card('年度续约').getByText('310(RMB) / 31%').waitFor()
    await card('年度续约').getByText('执行中').waitFor()
  }

  await sun.card('年度续约').getByText('年度续约').click()
  const node = top(sun.phone).locator('article', { hasText: '大客户' })
  await node.getByText('-290').waitFor()
  await top(sun.phone).getByRole('button', { name: '点击加载子级' }).first().click()
  await top(sun.phone).locator('article', { hasText: '华东续约' }).getByText('3级').waitFor()

  const noticesOf = (userName: string) =>
    noticesTo(app.services, userName)
      .filter(({ description }) => description === 'newTargetPlan')
      .map(({ title, type }) => [title, type])
  expect(['zhaozx', 'chenyn', 'linxm'].map(noticesOf)).toEqual([[['华东续约', 1]], [['华东续约', 2]], []])

  // A notice opens the progress that chenyn has to check.
  await app.openChat(chen.phone)
  await top(chen.phone).getByRole('button', { name: '审核', exact: true }).click()
  await waitForTitle(chen.phone, '进度列表')
  await top(chen.phone).getByText('310(RMB)').waitFor()
  // The target was renamed after the progress was rejected.
  const [card] = noticesTo(app.services, 'chenyn').filter(({ title }) => title === '华东续约')
  const to = app.services.people.byUserName('zhaozx').userId
  const data = { targetPlanId: card.targetPlanId, title: '华东签约', type: 3 }
  app.services.chat.notify({ to, description: 'newTargetPlan', data })
  await app.openChat(zhao.phone)
  await top(zhao.phone).getByRole('button', { name: '目标计划', exact: true }).click()
  await zhao.card('华东续约').getByRole('button', { name: '进度更新' }).waitFor()
  expect(app.errors).toEqual([])
})

it('keeps the button in place while the list is pulled down', async () => {
  const { phone } = await phoneOf('linxm')
  const add = top(phone).getByRole('button', { name: '新增' })
  await add.click({ trial: true })
  const place = await add.boundingBox()
  await drag(phone, 100, 300, 340, 400, 460)
  await top(phone).getByText('释放即可刷新').waitFor()
  expect(await add.boundingBox()).toEqual(place)
})
