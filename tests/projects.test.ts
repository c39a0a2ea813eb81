import type { Locator } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { noticesTo } from '../server/testing'
import { goBack, openTab, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

/** Opens a phone at the list of projects. */
async function phoneOf(userName: string) {
  const phone = await app.phoneOf(userName)
  await openTab(phone, '我')
  await top(phone).getByText('项目管理').click()
  await waitForTitle(phone, '项目管理')
  const page = () => top(phone)
  const popup = page().locator('.van-popup').filter({ visible: true })
  const card = (name: string) => page().locator('article', { hasText: name })
  return {
    phone,
    page,
    card,
    save: () => page().getByRole('button', { name: '确定' }).click(),
    openTab: (name: string) => page().getByRole('tab', { name }).click(),
    act: (name: string, action: string) =>
      card(name).getByRole('button', { name: action, exact: true }).click(),
    async pickPeriod(form: Locator) {
      for (const day of ['开始时间', '结束时间']) {
        await form.getByRole('button', { name: day }).click()
        await popup.getByRole('button', { name: '确认' }).click()
        await form.getByRole('button', { name: day }).waitFor({ state: 'detached' })
      }
    },
    async choose(line: Locator, name: string, role: 'radio' | 'checkbox') {
      await line.locator('.field > button').first().click()
      await popup.getByPlaceholder('搜索姓名').fill(name)
      await popup.getByRole(role, { name }).click()
      if (role === 'checkbox') await popup.getByRole('button', { name: '确定' }).click()
      await popup.first().waitFor({ state: 'detached' })
    },
    async enterReason(reason: string) {
      await page().locator('.question').getByPlaceholder('请输入描述').fill(reason)
      await page().locator('.question').getByRole('button', { name: '确认' }).click()
      await phone.getByText('操作成功').waitFor()
    },
  }
}

/** Types of the notices that a user got about projects: 0 to review, 1 passed, 2 published. */
const noticeTypesOf = (userName: string) =>
  noticesTo(app.services, userName)
    .filter(({ description }) => description === 'planTips')
    .map(({ type }) => type)

it('publishes a project after two reviews, and completes it with the reports of two people', async () => {
  const lin = await phoneOf('linxm')
  await lin.page().getByRole('button', { name: '新增' }).click()
  await lin.page().getByText('项目分解').waitFor()
  const forms = lin.page().locator('form > section')
  const line = (form: Locator, label: string) => form.locator('.van-field', { hasText: label })
  await forms.first().getByPlaceholder('请输入标题').fill('展会准备')
  await lin.pickPeriod(forms.first())
  await line(forms.first(), '项目计划：').getByRole('button').click()
  await lin.page().getByRole('textbox', { name: '正文' }).fill('布置展位')
  await lin.page().getByRole('button', { name: '保存' }).click()
  await line(forms.first(), '审核人：').getByRole('button', { name: '清空' }).click()
  await lin.choose(line(forms.first(), '审核人：'), '黄雅婷', 'checkbox')
  await lin.choose(line(forms.first(), '审核人：'), '周明远', 'checkbox')
  await lin.page().getByRole('button', { name: '增加二级' }).click()
  for (const [index, name] of ['陈一诺', '孙若溪'].entries()) {
    const form = forms.nth(index + 1)
    await lin.pickPeriod(form)
    await form.getByPlaceholder('请输入内容').fill(`${name}的展台`)
    await lin.choose(line(form, '子负责人：'), name, 'radio')
  }
  await lin.save()
  await lin.card('展会准备').getByText('黄雅婷').waitFor()
  expect(['huangyt', 'zhoumy', 'chenyn'].map(noticeTypesOf)).toEqual([[0], [], []])

  for (const reviewer of ['huangyt', 'zhoumy']) {
    const phone = await phoneOf(reviewer)
    await app.openChat(phone.phone)
    await phone.page().getByText('待你审核').last().click()
    await phone.act('展会准备', '通过')
    await phone.phone.route('**/pageList', route => setTimeout(() => void route.continue(), 500))
    await phone.enterReason('同意')
    // Rows that moved after the dialog has closed would make the next tap hit the wrong project.
    expect(await phone.card('展会准备').getByRole('button', { name: '通过' }).count()).toBe(0)
  }
  expect(['zhoumy', 'linxm', 'chenyn', 'sunrx'].map(noticeTypesOf)).toEqual([[0, 2], [1], [2], [2]])

  for (const userName of ['chenyn', 'sunrx']) {
    const { phone, page, card, ...doer } = await phoneOf(userName)
    await doer.openTab('待我操作')
    await doer.act('展会准备', '更新进度')
    const slider = page().locator('.van-slider')
    const { width, height } = (await slider.boundingBox())!
    await slider.click({ position: { x: width - 1, y: height / 2 } })
    await page().getByText('100%', { exact: true }).waitFor()
    await doer.save()
    await page().getByText('请上传附件').waitFor()
    const chooser = phone.waitForEvent('filechooser')
    await page().getByText('上传文件').click()
    await page().getByText('文件夹').click()
    await (await chooser).setFiles({ name: '验收.txt', mimeType: 'text/plain', buffer: Buffer.from('完成') })
    await page().getByText('验收').waitFor()
    await page().locator('.van-field', { hasText: '支出金额' }).getByRole('textbox').fill('250.5')
    await doer.save()
    await phone.getByText('提交成功').waitFor()
    await card('展会准备').getByText('100%').last().waitFor()
  }

  await lin.phone.reload()
  await lin.card('展会准备').getByText('已完成').waitFor()
  await lin.card('展会准备').getByText('展会准备').click()
  await waitForTitle(lin.phone, '管理详情')
  await lin.page().getByText('250.5元').first().waitFor()
  expect(await lin.page().getByText('250.5元').count()).toBe(2)
  await goBack(lin.phone)

  // Opening a chat from a project sends the project's card, which links back to it.
  await lin.card('展会准备').getByRole('button', { name: '周明远' }).click()
  await lin.page().getByText('把项目发送给周明远？').waitFor()
  await lin.page().locator('.question').getByRole('button', { name: '确定' }).click()
  await waitForTitle(lin.phone, '周明远')
  await lin.page().getByText('计划开始时间：').last().click()
  await waitForTitle(lin.phone, '管理详情')
  await lin.page().getByText('陈一诺的展台').waitFor()
  expect(app.errors).toEqual([])
})
