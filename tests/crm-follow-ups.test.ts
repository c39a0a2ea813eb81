import { afterAll, expect, it } from 'vitest'
import { customersOf } from '../server/crm/customers'
import { startApp } from './app'
import { crmActions } from './crmActions'

const app = await startApp()
afterAll(app.close)

const { id } = customersOf(app.services).records.find({ where: { customerName: '启明医疗' } })!

/** Opens a phone at the customer's page. */
async function phoneOf(userName: string) {
  const phone = await app.phoneOf(userName)
  await phone.goto(`${app.url}/custom_packages/details/index?id=${id}`)
  return crmActions(phone)
}

it('stores contacts, follow-ups and wanted products of a customer', async () => {
  const { phone, page, line, popup, openTab, tap } = await phoneOf('liusy')
  await openTab('人员信息')
  await tap('新增')
  await page().getByPlaceholder('请输入姓名').fill('顾明远')
  await page().getByPlaceholder('请输入联系电话').fill('139')
  await page().getByPlaceholder('请输入邮箱').fill('ming')
  await tap('确定')
  await page().getByText('格式不正确').last().waitFor()
  await page().getByText('请选择人员类别').waitFor()
  await page().getByPlaceholder('请输入联系电话').fill('13900001111')
  await page().getByPlaceholder('请输入邮箱').fill('ming@example.com')
  await line('人员类别').getByText('介绍人').click()
  await tap('确定')
  await page().getByText('13900001111').waitFor()

  await openTab('跟进')
  await phone.route('**/customerPersonnels?*', route => route.abort(), { times: 1 })
  await tap('新增')
  await tap('加载失败，点击重试')
  await line('客户联系人').getByRole('button', { name: '请选择' }).click()
  await popup().getByText('顾明远').click()
  await popup().first().waitFor({ state: 'detached' })
  await line('跟进时间').getByRole('button', { name: '选择日期' }).click()
  await popup().getByText('确认').click()
  await popup().first().waitFor({ state: 'detached' })
  await page().getByPlaceholder('请输入内容').fill('下周来看样机')
  // The form keeps its changes after a reload.
  await phone.reload()
  await line('客户联系人').getByText('顾明远').waitFor()
  await tap('确定')
  const followUp = page().locator('article', { hasText: '下周来看样机' })
  await followUp.getByRole('button', { name: '编辑' }).click()
  await page().getByPlaceholder('请输入内容').fill('已看过样机')
  await tap('确定')
  await page().getByText('已看过样机').waitFor()

  await openTab('意向产品')
  await tap('新增')
  await popup().getByText('单间会议室').click()
  await line('意向程度').getByText('已成交').click()
  await tap('确定')
  await page().locator('.card', { hasText: '安装与培训' }).getByText('已成交').waitFor()

  const zheng = await phoneOf('zhengkx')
  await zheng.openTab('跟进')
  await zheng.page().getByText('已看过样机').waitFor()
  expect(
    await zheng
      .page()
      .getByRole('button', { name: /新增|编辑|删除/ })
      .count(),
  ).toBe(0)
  expect(app.errors).toEqual([])
})
