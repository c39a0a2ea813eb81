import { afterAll, expect, it } from 'vitest'
import { goBack, drag, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

async function phoneOf(userName: string) {
  const phone = await app.phoneOf(userName)
  const page = () => top(phone)
  const popup = phone.locator('.van-popup').filter({ visible: true }).last()
  const button = (name: string) => page().getByRole('button', { name, exact: true })
  const inPopup = (name: string) => popup.getByRole('button', { name, exact: true })
  const field = (label: string) => page().locator('.van-field').filter({ hasText: label })
  return {
    phone,
    page,
    button,
    confirm: () => inPopup('确定').click(),
    openReports: () => phone.goto(`${app.url}/subPackages/report/index`),
    async choose(option: string) {
      await button('新增').click()
      await popup.getByText(option).click()
    },
    async tick(label: string, ...names: string[]) {
      await field(label).getByText('请选择').click()
      for (const name of names) {
        await popup.getByPlaceholder('搜索姓名').fill(name)
        await popup.getByRole('checkbox', { name }).click()
      }
      await popup.getByRole('button', { name: '确定' }).click()
    },
    async write(text: string) {
      await field('内容：').getByRole('button').click()
      await page().getByLabel('正文').fill(text)
      await button('保存').click()
      await page().getByText(text).waitFor()
    },
    async fillForm(tasks: string, reload = false) {
      await button('新增表单').click()
      await popup.getByText('研发日报数据').click()
      await inPopup('确定').click()
      await phone.getByText('请填写完所有问题').waitFor()
      await popup.getByText('正常').click()
      await popup.getByText('评审').click()
      await popup.getByText('测试', { exact: true }).click()
      await popup.locator('.van-field').filter({ hasText: '完成任务数' }).getByRole('textbox').fill(tasks)
      // Phone browsers reload pages that were in the background for a while.
      if (reload) await phone.reload()
      await inPopup('确定').click()
      // The last table is the form, below earlier answers.
      await page().getByRole('cell', { name: tasks, exact: true }).last().waitFor()
    },
    async finish(action: '暂存' | '提交') {
      await button(action).click()
      await popup.getByText(`确认${action}成果汇报吗？`).waitFor()
      await inPopup('确定').click()
      await phone.getByText(`${action}成功`).waitFor()
      await waitForTitle(phone, '成果汇报')
    },
    openCard: async (from: string, text: string) => {
      await app.openChat(phone, from)
      await page().getByText(text).last().click()
    },
  }
}

it('sends a report with a question form, on which a receiver has to comment', async () => {
  const sun = await phoneOf('sunrx')
  await sun.openReports()
  await sun.choose('写汇报成果')
  await sun.page().locator('.van-field').filter({ hasText: '类型：' }).getByText('请选择').click()
  await sun.phone.getByRole('radio', { name: '周报' }).click()
  await sun.page().getByPlaceholder('请输入标题').fill('支付接口上线')
  await sun.tick('接收人：', '林小满', '赵子轩')
  await sun.tick('抄送人：', '赵子轩', '吴俊杰')
  await sun.write('夜间切换完成')
  await sun.button('显示/隐藏').click()
  await sun.fillForm('17')
  await sun.finish('提交')

  const lin = await phoneOf('linxm')
  await lin.openCard('sunrx', '支付接口上线')
  await waitForTitle(lin.phone, '成果汇报')
  await lin.page().getByRole('cell', { name: '评审,测试' }).waitFor()
  const writeComment = async (text: string) => {
    await lin.page().getByLabel('评论').fill(text)
    await lin.button('发送').click()
    await lin.page().getByRole('article').getByText(text, { exact: true }).waitFor()
  }
  await goBack(lin.phone)
  await lin.phone.getByText('请评论并超过5个字').waitFor()
  await writeComment('辛苦大家了')
  // Dragging on the comments scrolls the page.
  await lin.phone.setViewportSize({ width: 375, height: 420 })
  const comment = lin.page().getByRole('article').getByText('辛苦大家了')
  await comment.scrollIntoViewIfNeeded()
  const place = async () => (await comment.boundingBox())!.y
  const y = await place()
  await drag(lin.phone, 100, y, y + 40, y + 80, y + 120)
  await expect.poll(place).toBeGreaterThan(y + 50)
  await goBack(lin.phone)
  await lin.page().getByPlaceholder('请多发工单').waitFor()

  for (const name of ['zhaozx', 'wujj']) {
    const receiver = await phoneOf(name)
    await app.openChat(receiver.phone, 'sunrx')
    await receiver.page().getByText('支付接口上线').waitFor()
    expect(await receiver.page().getByText('支付接口上线').count()).toBe(1)
  }

  // Only receivers have to comment before they leave the page.
  await sun.openCard('linxm', '支付接口上线')
  await waitForTitle(sun.phone, '成果汇报')
  await goBack(sun.phone)
  await sun.page().getByPlaceholder('请多发工单').waitFor()

  await sun.openReports()
  const card = sun.page().getByRole('button').filter({ hasText: '支付接口上线' })
  await card.getByLabel('评论').getByText('(1)').waitFor()
  await card.getByLabel('浏览').getByText('(1)').waitFor()
  expect(app.errors).toEqual([])
})

it('keeps a draft and its answers until the report is submitted', async () => {
  const chen = await phoneOf('chenyn')
  await chen.openReports()
  await chen.choose('写汇报成果')
  // The receivers are those of the last report.
  await chen.page().getByText('赵子轩,吴俊杰').waitFor()
  await chen.page().getByPlaceholder('请输入标题').fill('离线消息进展')
  await chen.write('重发已完成')
  await chen.button('显示/隐藏').click()
  await chen.fillForm('23', true)
  await chen.finish('暂存')

  const restarted = await phoneOf('chenyn')
  await restarted.openReports()
  await restarted.choose('草稿箱')
  await restarted.phone.getByText('离线消息进展').click()
  await restarted.page().getByText('重发已完成').waitFor()
  // In the meantime, the title is changed on the first phone.
  await chen.choose('草稿箱')
  await chen.phone.getByText('离线消息进展').click()
  await chen.page().getByPlaceholder('请输入标题').fill('离线消息都已送达')
  await chen.finish('暂存')
  await restarted.button('显示/隐藏').click()
  await restarted.fillForm('29')
  // Removes the answers that were already in the draft.
  await restarted.page().getByRole('button', { name: '移除表单 1' }).click()
  await restarted.confirm()
  await restarted.page().getByRole('button', { name: '移除表单 2' }).waitFor({ state: 'detached' })
  // The server stores the draft, but its response is lost.
  const draft = '**/report/v1/edit'
  await restarted.phone.route(draft, route => route.fetch().then(() => route.abort()))
  await restarted.button('暂存').click()
  await restarted.confirm()
  await restarted.phone.getByText('网络异常').waitFor()
  await restarted.phone.unroute(draft)
  await restarted.phone.getByRole('button', { name: '取消' }).last().click()
  await restarted.finish('提交')
  const card = restarted.page().getByRole('button').filter({ hasText: '离线消息都已送达' })
  await card.getByRole('cell', { name: '29', exact: true }).waitFor()
  expect(await card.getByRole('cell', { name: '23', exact: true }).count()).toBe(0)

  const lin = await phoneOf('linxm')
  await lin.openCard('chenyn', '离线消息都已送达')
  await lin.page().getByRole('cell', { name: '29', exact: true }).waitFor()
  expect(app.errors).toEqual([])
})

it('opens a report from another client on its own page', async () => {
  const { people, chat } = app.services
  const [lin, zhou] = ['linxm', 'zhoumy'].map(people.byUserName, people)
  const sample = app.services.db
    .prepare("select id from records where kind = 'report' and json_extract(data, '$.ctype') = '2'")
    .get() as { id: string }
  chat.notify({
    description: 'workReport',
    data: { id: sample.id, title: '公司季度经营汇报' },
    from: zhou.userId,
    to: lin.userId,
  })
  const phone = await phoneOf('linxm')
  await phone.openCard('zhoumy', '公司季度经营汇报')
  const page = phone.page().frameLocator('iframe')
  await page.getByRole('heading', { name: '经营概况' }).waitFor()
  expect(app.errors).toEqual([])
})
