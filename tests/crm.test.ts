import { afterAll, expect, it } from 'vitest'
import { goBack, openTab, startApp, waitForTitle, top } from './app'
import { crmActions } from './crmActions'

const app = await startApp()
afterAll(app.close)

/** Opens a phone at the list of customers. */
async function phoneOf(userName: string) {
  const phone = await app.phoneOf(userName)
  await phone.context().grantPermissions(['geolocation'])
  await phone.context().setGeolocation({ latitude: 31.24, longitude: 121.47 })
  await openTab(phone, '工作台')
  await top(phone).getByText('CRM').click()
  await waitForTitle(phone, '客户列表')
  return crmActions(phone)
}

it('assigns a customer of the pool to one of two people who claim it', async () => {
  const [liu, zheng] = await Promise.all(['liusy', 'zhengkx'].map(phoneOf))
  for (const { openTab, card } of [liu, zheng]) {
    await openTab('公共池')
    await card('东港贸易').getByRole('button', { name: '领取' }).click()
  }
  await liu.tap('确定')
  await liu.phone.getByText('操作成功').waitFor()
  await zheng.tap('确定')
  await zheng.phone.getByText('该客户已被领取').waitFor()
  await zheng.card('东港贸易').waitFor({ state: 'detached' })
  await liu.openTab('我负责的')
  await liu.card('东港贸易').getByRole('button', { name: '转交' }).waitFor()
})

it('adds a customer, whom the auditor approves after a notice in the chat', async () => {
  const liu = await phoneOf('liusy')
  await liu.tap('新增')
  // The search field of the list has the same placeholder.
  await waitForTitle(liu.phone, '新增客户')
  await liu.page().getByPlaceholder('请输入客户名称').fill('新港集团')
  await liu.page().getByPlaceholder('请输入客户编号').fill('KH2001')
  await liu.choose('客户类型', '终端客户')
  await liu.choose('客户来源', '客户介绍')
  await liu.choose('行业类型', '教育')
  await liu.choose('公司规模', '50-100人')
  await liu.choose('进展状态', '初步联系')
  await liu.choose('所属区域', '浙江省', '杭州市')
  await liu.tap('确定')
  await liu.page().getByText('请选择客户等级').waitFor()
  await liu.line('客户等级').getByLabel('4星').click()
  // The form keeps its changes after a reload.
  await liu.phone.reload()
  await liu.line('所属区域').getByText('浙江省/杭州市').waitFor()
  await liu.tap('确定')
  await liu.card('新港集团').getByText('待审核').waitFor()
  await liu.card('新港集团').getByText('新港集团').click()
  await liu.openTab('人员信息')
  await liu.page().getByText('客户审核通过后，可以添加联系人').waitFor()
  await goBack(liu.phone)

  const huang = await app.phoneOf('huangyt')
  await app.openChat(huang)
  await top(huang).getByText('【新港集团】').click()
  await waitForTitle(huang, '客户信息')
  const page = top(huang)
  await page.getByRole('button', { name: '通过' }).click()
  await page.getByText('审核通过').waitFor()
  await page.getByRole('button', { name: '驳回' }).waitFor({ state: 'detached' })

  // The organization has changed since the user signed in.
  const { people } = app.services
  people.accounts.change(people.byUserName('chenyn').userId, { nickName: '陈一言' })
  await liu.card('新港集团').getByRole('button', { name: '转交' }).click()
  await liu.popup().getByPlaceholder('搜索姓名').fill('陈一言')
  await liu.popup().getByRole('radio', { name: '陈一言' }).click()
  await liu.popup().getByRole('button', { name: '确定' }).click()
  await liu.card('新港集团').waitFor({ state: 'detached' })
  await liu.openTab('全部')
  await liu.card('新港集团').getByText('审核通过').waitFor()
  expect(await liu.card('新港集团').getByRole('button', { name: '转交' }).count()).toBe(0)
})

it('shows statistics for the subordinates that the user selects', async () => {
  const { phone, page, popup, tap, openTab } = await phoneOf('huangyt')
  await tap('更多')
  await popup().getByText('统计分析').click()
  await waitForTitle(phone, '统计分析')
  await page().getByText('今年新增客户').waitFor()
  await openTab('合同')
  await page().getByRole('row', { name: '待审核 2 40%' }).waitFor()
  await tap('下属')
  await popup().getByText('郑可心').click()
  await popup().getByRole('button', { name: '确定' }).click()
  await page().getByRole('row', { name: '待审核 1 100%' }).waitFor()
})

it('saves changes of a customer without an audit', async () => {
  const { phone, page, card, tap, line } = await phoneOf('linxm')
  await card('北辰制造').getByText('北辰制造').click()
  await tap('编辑')
  await line('传真').getByRole('textbox').fill('0512-1')
  await goBack(phone)
  await tap('继续编辑')
  await phone.reload()
  await line('传真').getByRole('textbox').fill('0512-6288')
  await tap('确定')
  await page().getByText('0512-6288').waitFor()
  await page().getByText('无需审核').waitFor()
  await goBack(phone)
  await waitForTitle(phone, '客户列表')
  expect(app.errors).toEqual([])
})
