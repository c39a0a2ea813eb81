import { afterAll, expect, it } from 'vitest'
import { customersOf } from '../server/crm/customers'
import { ordersOf } from '../server/crm/orders'
import { paymentsOf } from '../server/crm/payments'
import { startApp, waitForTitle } from './app'
import { crmActions } from './crmActions'

const app = await startApp()
afterAll(app.close)

const customer = customersOf(app.services).records.find({ where: { customerName: '启明医疗' } })!

async function phoneOf(userName: string, path = '/custom_packages/orderMange/index') {
  const phone = await app.phoneOf(userName)
  await phone.goto(app.url + path)
  return crmActions(phone)
}

it('takes an order from the draft through the audit to the last payment', async () => {
  const liu = await phoneOf('liusy')
  await waitForTitle(liu.phone, '订单管理')
  await liu.tap('新增')
  await liu.page().getByPlaceholder('请输入订单名称').fill('三楼会议室')
  await liu.page().getByRole('button', { name: '新增' }).click()
  await liu.popup().getByText('75 英寸标准版').click()
  await liu.popup().getByPlaceholder('请输入金额').fill('7500')
  await liu.popup().getByRole('button', { name: '增加报价数量' }).click()
  await liu.popup().getByRole('button', { name: '确定' }).click()
  await liu.popup().first().waitFor({ state: 'detached' })
  await liu.tap('暂存')

  // The app asks before a draft replaces an unsaved form.
  await liu.tap('新增')
  await liu.page().getByPlaceholder('请输入订单名称').fill('另一单')
  await liu.page().getByText('您有1条暂存信息').waitFor()
  await liu.tap('查看')
  await liu.popup().getByText('三楼会议室').click()
  await liu.tap('离开')
  await liu.card('75 英寸标准版').getByText('￥15000.00').waitFor()
  await liu.choose('订单平台', '线下签约')
  await liu.choose('成交客户', '启明医疗')
  await liu.choose('客户负责人', '陆思齐')
  await liu.choose('成交时间', '确认')
  for (const end of ['开始时间', '结束时间']) {
    await liu.line('有效周期').getByRole('button', { name: end }).click()
    await liu.popup().getByText('确认').click()
    await liu.popup().first().waitFor({ state: 'detached' })
  }
  await liu.choose('付款方式', '银行转账')
  await liu.tap('确定')
  await liu.page().getByText('请选择关联合同').waitFor()
  await liu.choose('关联合同', '会议室改造合同')
  await liu.tap('确定')
  await liu.page().getByText('订单详情').waitFor()
  await liu.page().getByText('待审核').waitFor()
  await liu.tap('编辑')
  await liu.card('75 英寸标准版').waitFor()

  const gao = await phoneOf('gaoyh', '/subPackages/TUI-Chat/chat?conversationID=C2Cadministrator')
  await gao.page().getByText('【三楼会议室】').click()
  await waitForTitle(gao.phone, '订单管理')
  await gao.tap('通过')
  await gao.page().getByRole('button', { name: '通过' }).waitFor({ state: 'detached' })

  await liu.tap('确定')
  await liu.phone.getByText('订单已审核，不能修改').waitFor()
  await liu.page().getByText('订单详情').waitFor()
  await liu.page().getByText('返回', { exact: true }).click()
  const order = liu.card('三楼会议室')
  await order.getByRole('button', { name: '新增回款计划' }).click()
  await liu.page().getByPlaceholder('请输入计划标题').fill('分两次付清')
  await liu.choose('计划回款日期', '确认')
  await liu.page().getByPlaceholder('请输入期次').fill('1')
  await liu.choose('回款方式', '银行转账')
  await liu.tap('确定')
  for (const [amount, collectedText] of [
    ['5000.5', '已回款 ￥5000.50'],
    ['9000', '已回款 ￥15000.00'],
  ]) {
    await order.getByRole('button', { name: '跟进回款计划' }).click()
    await liu.page().getByPlaceholder('请输入计划回款金额').fill(amount)
    await liu.choose('回款日期', '确认')
    await liu.choose('回款方式', '银行转账')
    await liu.page().getByRole('button', { name: '上传文件' }).click()
    const chooser = liu.phone.waitForEvent('filechooser')
    await liu.popup().getByText('文件夹').click()
    await (await chooser).setFiles({ name: '回单.txt', mimeType: 'text/plain', buffer: Buffer.from(amount) })
    await liu.page().getByText('回单').waitFor()
    if (collectedText === '已回款 ￥15000.00') {
      // In the meantime, a part of the payment is entered elsewhere.
      const { id } = ordersOf(app.services).records.find({ where: { orderName: '三楼会议室' } })!
      paymentsOf(app.services).pay(app.services.people.byUserName('liusy'), {
        orderCollectionPlanId: id,
        collectionAmount: 999.5,
        collectionTime: '2026-03-02',
        collectionMethod: 1,
        credential: '',
        remark: '',
      })
      await liu.tap('确定')
      await liu.popup().getByText('现已回款￥6000.00').waitFor()
      await liu.tap('知道了')
      await liu.popup().first().waitFor({ state: 'detached' })
      await liu.page().getByPlaceholder('请输入计划回款金额').fill('90000')
      await liu.tap('确定')
      await liu.popup().getByText('未回款金额为￥9000.00').waitFor()
      await liu.popup().getByRole('button', { name: '取消' }).click()
      await liu.page().getByPlaceholder('请输入计划回款金额').fill(amount)
    }
    await liu.tap('确定')
    await order.getByText(collectedText, { exact: true }).waitFor()
  }
  await order.getByRole('button', { name: '完成' }).click()
  await liu.tap('确定')
  await order.getByText('已完成').waitFor()
  await order.getByRole('button', { name: '再来一单' }).waitFor()

  const zheng = await phoneOf('zhengkx', '/custom_packages/statistic/index')
  await zheng.openTab('订单')
  const year = new Date().getFullYear()
  const orders = ordersOf(app.services)
    .records.list({ companyId: customer.companyId })
    .filter(({ createdAt }) => new Date(createdAt).getFullYear() === year)
    .filter(({ orderStatus, auditStatus }) => orderStatus !== 4 && auditStatus !== 4)
  const amount = orders.reduce((sum, { orderAmount }) => sum + orderAmount, 0)
  await zheng
    .page()
    .getByText(`${orders.length}笔 ￥${amount.toFixed(2)}`)
    .last()
    .waitFor()
  await zheng.phone.goto(`${app.url}/custom_packages/details/index?id=${customer.id}`)
  await zheng.openTab('订单')
  await zheng.card('三楼会议室').getByText('已完成').waitFor()
  for (const name of ['新增', '再来一单', '跟进回款计划'])
    expect(await zheng.page().getByRole('button', { name }).count(), name).toBe(0)
  expect(app.errors).toEqual([])
})
