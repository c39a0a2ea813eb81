import { afterAll, expect, it } from 'vitest'
import { startApp, waitForTitle, top } from './app'

const now = new Date('2025-12-31T23:30:40').getTime()
const app = await startApp({ now: () => now })
afterAll(app.close)

async function phoneOf(userName: string) {
  const phone = await app.phoneOf(userName)
  await phone.clock.install({ time: now })
  const button = (name: string) => top(phone).getByRole('button', { name, exact: true })
  return {
    phone,
    button,
    popup: phone.locator('.van-popup:not(.leaving):visible'),
    async save() {
      await button('保存').last().click()
      await phone.getByText('保存成功').waitFor()
    },
    async openNotice(hint: string) {
      await app.openChat(phone)
      await top(phone).getByText(`提示：${hint}`).last().click()
      await waitForTitle(phone, '工单详情')
      await top(phone).getByLabel('工单内容').waitFor()
    },
  }
}

it('keeps a deadline over the turn of the year and in another time zone, and reopens the to-do', async () => {
  const lin = await phoneOf('linxm')
  await lin.phone.goto(`${app.url}/subPackages/upcoming/choose-person`)
  await top(lin.phone).getByText('选择新的负责人').first().click()
  await top(lin.phone).getByRole('button', { name: '陈一诺', pressed: false }).click()
  await lin.button('确定').click()
  await waitForTitle(lin.phone, '创建工单事项')
  await top(lin.phone).getByPlaceholder('添加工单内容').fill('新年问候')
  await lin.button('截止时间').click()
  await lin.popup.getByRole('button', { name: '确认' }).click()
  await lin.button('确定').click()
  await lin.phone.getByText('新建工单成功').waitFor()

  const chen = await phoneOf('chenyn')
  await chen.openNotice('您有新的工单')
  await top(chen.phone).getByText('2026-01-01 00:30:00').waitFor()
  await top(chen.phone).getByLabel('工单进度').click()
  await chen.popup.getByRole('radio', { name: '100%' }).click()
  await chen.save()

  const browserSession = await lin.phone.context().newCDPSession(lin.phone)
  await browserSession.send('Emulation.setTimezoneOverride', { timezoneId: 'America/New_York' })
  await lin.openNotice('工单待复核')
  await top(lin.phone).getByLabel('备注说明').fill('也发给老客户')
  await lin.button('保存').click()
  await lin.phone.getByText('保存成功').waitFor()
  await lin.button('复核').waitFor()
  await top(lin.phone).getByLabel('工单状态').click()
  await lin.popup.getByRole('radio', { name: '进行中' }).click()
  await lin.save()
  await top(lin.phone).getByRole('tab', { name: '进行中' }).waitFor()

  await chen.openNotice('请继续处理工单')
  await top(chen.phone).getByText('2026-01-01 00:30:00').waitFor()
  expect(await top(chen.phone).getByLabel('备注说明').inputValue()).toBe('也发给老客户')
  expect(app.errors).toEqual([])
})
