import type { Locator } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { customersOf } from '../server/crm/customers'
import { startApp, waitForTitle } from './app'
import { crmActions } from './crmActions'

const app = await startApp()
afterAll(app.close)

const { id } = customersOf(app.services).records.find({ where: { customerName: '启明医疗' } })!

async function phoneOf(userName: string) {
  const actions = crmActions(await app.phoneOf(userName))
  return {
    ...actions,
    openCustomer: () => actions.phone.goto(`${app.url}/custom_packages/details/index?id=${id}`),
    fill: (label: string, text: string) => actions.line(label).getByRole('textbox').fill(text),
  }
}

it('creates a quotation, and a contract that two auditors approve', async () => {
  const liu = await phoneOf('liusy')
  await liu.openCustomer()
  await liu.openTab('报价')
  await liu.tap('新增')
  for (const [name, number, price] of [
    ['75 英寸标准版', '2', '7500'],
    ['单间会议室', '1', '600'],
  ]) {
    await liu.page().getByRole('button', { name: '新增' }).click()
    await liu.popup().getByText(name).click()
    await liu.popup().getByRole('spinbutton').fill(number)
    await liu.popup().getByPlaceholder('请输入金额').fill(price)
    await liu.popup().getByRole('button', { name: '确定' }).click()
    await liu.popup().first().waitFor({ state: 'detached' })
  }
  await liu.line('报价总额').getByRole('textbox').waitFor()
  expect(await liu.line('报价总额').getByRole('textbox').inputValue()).toBe('￥15600.00')
  await liu.tap('确定')
  await liu.page().getByText('请输入报价名称').waitFor()
  await liu.fill('报价名称', '两间会议室报价')
  await liu.tap('确定')
  await liu.card('两间会议室报价').getByText('报价金额：￥15600.00').waitFor()

  await liu.openTab('合同')
  await liu.tap('新增')
  await liu.fill('合同名称', '两间会议室合同')
  await liu.fill('合同编号', 'HT2001')
  await liu.line('业务员').getByRole('button', { name: '刘思远' }).click()
  await liu.popup().getByPlaceholder('搜索姓名').fill('郑可心')
  await liu.popup().getByRole('radio', { name: '郑可心' }).click()
  await liu.popup().first().waitFor({ state: 'detached' })
  await liu.choose('客户联系人', '陆思齐')
  const chooser = liu.phone.waitForEvent('filechooser')
  await liu.page().getByText('上传文件').click()
  await liu.page().getByText('文件夹').click()
  await (await chooser).setFiles({ name: '合同.txt', mimeType: 'text/plain', buffer: Buffer.from('合同') })
  await liu.line('合同附件').getByText('预览').waitFor()
  await liu.choose('对方签订人', '陆思齐')
  await liu.fill('联系方式', '13800010011')
  await liu.choose('签订日期', '确认')
  await liu.fill('付款方式', '验收后付清')
  await liu.choose('付款日期', '确认')
  await liu.fill('合同金额', '15600')
  await liu.tap('确定')
  await liu.card('两间会议室合同').getByText('待审核').waitFor()

  for (const userName of ['huangyt', 'gaoyh']) {
    const { phone, page, tap } = await phoneOf(userName)
    await app.openChat(phone)
    await page().getByText('【两间会议室合同】').click()
    await waitForTitle(phone, '合同管理')
    await tap('通过')
    await page()
      .getByText(userName === 'huangyt' ? '审核中' : '审核通过')
      .waitFor()
  }

  for (const { phone, page } of [liu, await phoneOf('zhengkx')]) {
    await app.openChat(phone)
    await page().getByText('【两间会议室合同】合同已通过，待你查看！').click()
    await page().getByText('审核通过').waitFor()
  }

  const chen = await phoneOf('chenyn')
  await chen.openCustomer()
  await chen.openTab('报价')
  await chen.card('两间会议室报价').getByText('待审核').click()
  await chen.page().getByText('报价详情').waitFor()
  expect(await chen.page().getByRole('button', { name: '编辑' }).count()).toBe(0)
  await chen.page().locator('footer').getByRole('button', { name: '返回' }).click()
  await chen.card('两间会议室报价').waitFor()
  for (const name of ['删除', '新增'])
    expect(await chen.page().getByRole('button', { name }).count(), name).toBe(0)
  expect(app.errors).toEqual([])
})

it('merges the changes of two phones to one quotation', async () => {
  const [one, other] = await Promise.all(['liusy', 'liusy'].map(phoneOf))
  async function changeLine({ page, popup }: typeof one, fill: (popup: Locator) => Promise<void>) {
    await page().getByRole('button', { name: '编辑' }).last().click()
    await fill(popup())
    await popup().getByRole('button', { name: '确定' }).click()
    await popup().first().waitFor({ state: 'detached' })
  }
  for (const { phone, card, tap, page } of [one, other]) {
    await phone.goto(`${app.url}/custom_packages/quotationMange/index`)
    await card('两校区试用报价').getByText('两校区试用报价').click()
    await tap('编辑')
    await page().getByRole('button', { name: '删除' }).nth(1).waitFor()
  }
  await one.page().getByRole('button', { name: '删除' }).first().click()
  await one.popup().getByRole('button', { name: '确定' }).click()
  await one.popup().first().waitFor({ state: 'detached' })
  await changeLine(one, popup => popup.getByRole('spinbutton').fill('3'))
  await changeLine(other, popup => popup.getByPlaceholder('请输入金额').fill('1000.5'))
  await one.fill('备注说明', '含安装')
  await one.tap('确定')
  await one.page().getByText('报价详情').waitFor()
  await other.fill('报价名称', '试用报价第二版')
  await other.tap('确定')
  for (const text of ['试用报价第二版', '含安装', '￥3001.50'])
    await other.page().getByText(text).last().waitFor()
  expect(await other.page().locator('article').count()).toBe(1)
  expect(app.errors).toEqual([])
})
