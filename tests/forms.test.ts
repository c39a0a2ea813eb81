import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { blankWorkOrder, formToWorkOrder } from '../src/features/work-orders/workOrderForm'
import type { WorkOrderDetail } from '../src/api/records/workOrders'
import { goBack, fillAccount, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

it('restores a form and its editor after reloads, and asks before changes are lost', async () => {
  const phone = await app.phoneOf('linxm')
  const page = () => top(phone)
  async function add() {
    await page().getByRole('button', { name: '新增', exact: true }).click()
    await waitForTitle(phone, '新增工单')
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

  await waitForTitle(phone, '新增工单')
  await page().getByText('每周两次').waitFor()
  expect(await heading.inputValue()).toBe('机房巡检')
  await phone.reload()
  await page().getByText('每周两次').waitFor()
  expect(await heading.inputValue()).toBe('机房巡检')

  await goBack(phone)
  await phone.getByText('离开后，修改的内容不会保留').waitFor()
  await phone.getByRole('button', { name: '离开', exact: true }).click()
  await phone.waitForURL('**/list/newIndex')
  await add()
  expect(await heading.inputValue()).toBe('')
  await goBack(phone)
  await phone.waitForURL('**/list/newIndex')
  expect(app.errors).toEqual([])
})

it('restores a note in its popup after a reload', async () => {
  const phone = await app.phoneOf('linxm')
  const text = top(phone).locator('.van-popup textarea')
  await phone.goto(`${app.url}/knowledge_packages/knowledge/memo/index`)
  await top(phone).getByRole('button', { name: '新增', exact: true }).click()
  await text.fill('周五带投影转接头')
  await phone.reload()
  await expect.poll(() => text.inputValue()).toBe('周五带投影转接头')
  await top(phone).getByRole('button', { name: '确定', exact: true }).click()
  await top(phone).getByRole('article').getByText('周五带投影转接头').waitFor()
  expect(app.errors).toEqual([])
})

it('restores a form after the session has expired, but only for the same user', async () => {
  const phone = await app.phoneOf('linxm')
  const heading = top(phone).getByPlaceholder('请输入标题')
  const open = () => phone.goto(`${app.url}/work_order_packages/add/index`)
  await open()
  await heading.fill('消防演练')
  app.services.sessions.endAllOf(app.services.people.byUserName('linxm').userId)
  await top(phone).getByText('附件').first().click()
  await phone.reload()
  expect(await heading.inputValue()).toBe('消防演练')

  await phone.getByText('请重新登录，登录已过期').waitFor()
  for (const name of ['chenyn', 'linxm']) {
    await fillAccount(phone, name)
    await phone.getByRole('button', { name: '登录', exact: true }).click()
    await phone.waitForURL('**/pages/tabbar/tabbar')
    await open()
    await heading.waitFor()
    expect(await heading.inputValue()).toBe(name === 'linxm' ? '消防演练' : '')
    app.services.sessions.endAllOf(app.services.people.byUserName(name).userId)
    await phone.reload()
  }
  expect(app.errors).toEqual([])
})

it('keeps the draft of one record out of other forms on the same page', async () => {
  const phone = await app.phoneOf('liusy')
  const remark = top(phone).getByPlaceholder('请输入备注说明')
  async function open(...steps: string[]) {
    await phone.goto(`${app.url}/custom_packages/orderMange/index`)
    for (const name of steps) await top(phone).getByText(name, { exact: true }).click()
  }
  const edit = async () => {
    await open('两校区试用')
    await top(phone).getByRole('button', { name: '编辑' }).click()
  }
  await edit()
  await remark.fill('两周后取回')
  app.services.sessions.endAllOf(app.services.people.byUserName('liusy').userId)
  await top(phone).getByRole('button', { name: '确定', exact: true }).click()
  await fillAccount(phone, 'liusy')
  await phone.getByRole('button', { name: '登录', exact: true }).click()
  await phone.waitForURL('**/pages/tabbar/tabbar')

  await open()
  await top(phone).getByRole('button', { name: '新增' }).click()
  expect(await remark.inputValue()).toBe('')
  await top(phone).getByRole('button', { name: '取消' }).click()
  await edit()
  expect(await remark.inputValue()).toBe('两周后取回')
  expect(app.errors).toEqual([])
})

it('keeps the draft of one periodic task out of others', async () => {
  const phone = await app.phoneOf('linxm')
  const content = top(phone).getByPlaceholder('请输入内容')
  async function edit(task: string) {
    await phone.goto(`${app.url}/subPackages/periodic-transactions/index`)
    await top(phone)
      .getByRole('article')
      .filter({ hasText: task })
      .getByRole('button', { name: '编辑' })
      .click()
    await content.waitFor()
  }
  await edit('看看版本演示')
  await content.fill('写到一半')
  app.services.sessions.endAllOf(app.services.people.byUserName('linxm').userId)
  await top(phone).getByRole('button', { name: '确定', exact: true }).click()
  await fillAccount(phone, 'linxm')
  await phone.getByRole('button', { name: '登录', exact: true }).click()
  await phone.waitForURL('**/pages/tabbar/tabbar')

  await edit('核对周期事务')
  expect(await content.inputValue()).toMatch(/^核对周期事务/)
  await top(phone).getByRole('button', { name: '取消', exact: true }).click()
  await content.waitFor({ state: 'detached' })
  await edit('看看版本演示')
  expect(await content.inputValue()).toBe('写到一半')
  expect(app.errors).toEqual([])
})

it('keeps changes when somebody else has saved first, and shows the latest record', async () => {
  const { people, sessions } = app.services
  const idOf = (userName: string) => people.byUserName(userName).userId
  async function ask<Data>(userName: string, method: string, path: string, data?: object) {
    const headers = { Authorization: sessions.start(idOf(userName)) }
    const answer = await fetch(`${app.url}/api/workOrder${path}`, {
      method,
      headers,
      body: JSON.stringify(data),
    })
    return ((await answer.json()) as { data: Data }).data
  }
  const form = { ...blankWorkOrder(), title: '机房巡检', principal: [idOf('chenyn')], hasLimit: 2 }
  await ask('linxm', 'POST', '/insertByAddBo', formToWorkOrder(form))

  const list = '/queryWorkOrderDetailList?title=机房巡检'
  const [order] = (await ask<{ list: WorkOrderDetail[] }>('chenyn', 'GET', list)).list

  const phone = await app.phoneOf('linxm')
  await phone.goto(`${app.url}/work_order_packages/info/index?id=${order.workOrderDetailId}`)
  async function describe(before: string, text: string) {
    await top(phone).getByText(before).click()
    await top(phone).getByRole('textbox', { name: '正文' }).fill(text)
    await top(phone).getByRole('button', { name: '保存' }).click()
    await top(phone).getByText('尚未保存').waitFor()
  }
  await describe('请填写内容', '每月一次')
  // In the meantime, a file was added on another phone.
  const { workOrderDetailId, title } = order
  const attachment = JSON.stringify([{ url: '/folders/1', name: '巡检表', type: '' }])
  await ask('linxm', 'PUT', '/modifyToWorkOrder', { workOrderDetailId, title, attachment, description: '' })
  await top(phone).getByRole('button', { name: '编 辑' }).click()
  await top(phone).getByText('尚未保存').waitFor({ state: 'detached' })
  await top(phone).getByText('巡检表').waitFor()
  await describe('每月一次', '每周一次')

  const [{ workOrderDetailPrincipalId }] = order.workOrderDetailPrincipalVos!
  const report = { workOrderDetailPrincipalId, schedule: 40, remark: '', voucher: '' }
  await ask('chenyn', 'PUT', '/addPrincipalSchedule', report)
  await top(phone).getByRole('button', { name: '编 辑' }).click()
  await phone.getByText('工单已有变化').waitFor()
  await top(phone).getByText('40%').first().waitFor()
  await top(phone).getByText('每周一次').waitFor()
  await top(phone).getByText('尚未保存').waitFor()
  expect(app.errors).toEqual([])
})

async function chooseCover(phone: Page, name = 'chat') {
  const chooser = phone.waitForEvent('filechooser')
  await top(phone).getByRole('button', { name: '上传图片' }).click()
  await (await chooser).setFiles(`docs/${name}.webp`)
  await top(phone).getByText(name).waitFor()
}

it.each<[what: string, path: string, title: string, add: (phone: Page) => Promise<unknown>, save: string]>([
  ["an article's cover", '/knowledge_packages/knowledge/publish', '面试提问清单', chooseCover, '确定'],
  [
    'somebody in a meeting',
    '/subPackages/meeting/create',
    '2.2 版本排期',
    async phone => {
      await top(phone).getByRole('button', { name: '添加参会人' }).click()
      await phone.getByPlaceholder('搜索姓名').fill('刘思远')
      await phone.getByRole('checkbox', { name: '刘思远' }).click()
      await phone.getByRole('button', { name: '确定(5)' }).click()
      await top(phone).getByText('刘思远').waitFor()
    },
    '修改会议',
  ],
])(
  'does not mistake %s for a change by somebody else after a lost response',
  async (_, path, title, add, save) => {
    const { db } = app.services
    const { id } = db
      .prepare(`select id from records where kind in ('article', 'meeting') and instr(data, ?)`)
      .get(`"${title}"`) as { id: string }
    const phone = await app.phoneOf('linxm')
    await phone.goto(`${app.url}${path}?id=${id}`)
    const name = top(phone).getByRole('textbox').first()
    await expect.poll(() => name.inputValue()).toBe(title)
    await add(phone)
    const isSaving = (url: URL) => /updRepository|addOrUpd/.test(url.pathname)
    await phone.route(isSaving, async route => {
      await route.fetch()
      await route.abort()
    })
    await top(phone).getByRole('button', { name: save }).click()
    await phone.getByText('网络异常').waitFor()
    await phone.unroute(isSaving)
    await name.fill(`${title}（新）`)
    await top(phone).getByRole('button', { name: save }).click()
    const stored = () => db.prepare('select data from records where id = ?').get(id) as { data: string }
    await expect.poll(() => stored().data).toContain(`${title}（新）`)
    expect(app.errors).toEqual([])
  },
)

it('lets the author choose between covers that were added on two phones', async () => {
  const { db } = app.services
  const { id } = db
    .prepare(`select id from records where kind = 'article' and instr(data, '2.1 版发布说明')`)
    .get() as { id: string }
  const phones = await Promise.all(['linxm', 'linxm'].map(name => app.phoneOf(name)))
  for (const [index, phone] of phones.entries()) {
    await phone.goto(`${app.url}/knowledge_packages/knowledge/publish?id=${id}`)
    await chooseCover(phone, ['chat', 'customer'][index])
  }
  const [one, other] = phones
  const save = (phone: Page) => top(phone).getByRole('button', { name: '确定' }).click()
  await save(one)
  await one.getByText('操作成功').waitFor()
  await save(other)
  await other.getByText('封面只能有一张').waitFor()
  await top(other).getByText('封面.webp').waitFor()
  await top(other).getByText('customer').waitFor()
})
