import { expect, it } from 'vitest'
import { goBack, openTab, sendText, startApp, waitForTitle, top } from './app'
import { openFlakyProxy } from './flakyProxy'
import { startFakeModel } from './fakeModel'

it.each(['a model', 'its own answers'])('answers questions and summarizes chats with %s', async answers => {
  const model = answers === 'a model' ? await startFakeModel() : undefined
  const app = await startApp({ modelServiceUrl: model?.address })
  const proxy = await openFlakyProxy(Number(new URL(app.url).port))
  try {
    const lin = await app.phoneOf('linxm', `http://127.0.0.1:${proxy.port}`)
    const page = () => top(lin)
    const ask = async (question: string) => {
      await page().getByPlaceholder('请输入你想要问的问题~').fill(question)
      await page().getByRole('button', { name: '发送', exact: true }).click()
    }
    const lastAnswer = () => page().locator('.answer').last()
    const found = lin.locator('.van-popup .text')

    // Finds a work order by a word in its title.
    await openTab(lin, '发现')
    await page().getByText('AI商城').click()
    await page().getByText('工单助手').click()
    await waitForTitle(lin, '工单助手')
    await ask('压测做完了吗')
    await lastAnswer().getByRole('button', { name: '引用文件' }).click()
    await lin.getByRole('button', { name: '消息接口压测报告' }).click()
    await found.getByText('覆盖 1 万人同时在线的场景').waitFor()
    await lin.getByRole('button', { name: '确定' }).click()

    if (model) {
      await ask('详细说说')
      await lastAnswer().getByText('还有很多要说').nth(3).waitFor()
      await page().getByRole('button', { name: '取消' }).click()
      await page().getByRole('button', { name: '重新生成' }).waitFor()
      await lastAnswer().getByText('还有很多要说').first().waitFor()

      // Answers can also be stopped after a reload.
      await ask('再详细一些')
      await lastAnswer().getByText('还有很多要说').nth(3).waitFor()
      await lin.reload()
      await page().getByText('再详细一些').waitFor()
      await page().getByRole('button', { name: '取消' }).click()
      await page().getByRole('button', { name: '取消' }).waitFor({ state: 'hidden' })
      await lastAnswer().getByText('还有很多要说').first().waitFor()

      // The server continues the answer after a lost connection, and the user can still stop it.
      await ask('更详细地说')
      await lastAnswer().getByText('还有很多要说').nth(3).waitFor()
      proxy.cut()
      await page().getByRole('button', { name: '取消' }).click()
      await lastAnswer().getByRole('button', { name: '复制' }).waitFor()
      await expect.poll(() => lastAnswer().innerText()).toMatch(/更详细地说[^]*还有很多要说/)
    }

    // Answers a question about an attached document.
    await page().getByRole('button', { name: '添加附件' }).click()
    const chooser = lin.waitForEvent('filechooser')
    await lin.getByRole('button', { name: '文件夹' }).click()
    const buffer = Buffer.from('华东区的签约目标是三百万')
    await (await chooser).setFiles({ name: '季度目标.txt', mimeType: 'text/plain', buffer })
    await page().getByText('季度目标.txt').waitFor()
    await ask('签约目标是多少')
    await lastAnswer().getByRole('button', { name: '引用文件' }).click()
    await lin.getByRole('button', { name: '季度目标.txt' }).click()
    await found.getByText('华东区的签约目标是三百万').waitFor()
    await lin.getByRole('button', { name: '确定' }).click()

    // The list of conversations also opens the AI helper.
    await goBack(lin)
    await waitForTitle(lin, 'Ai商城')
    await goBack(lin)
    await openTab(lin, '消息')
    await page().getByRole('button', { name: '工单助手' }).click()
    await page().getByText('压测做完了吗').first().waitFor()
    await page().getByText('季度目标.txt').first().waitFor()
    await goBack(lin)

    await page()
      .getByRole('button', { name: /陈一诺/ })
      .first()
      .click()
    await sendText(lin, '那就慢慢来')
    await page().locator('.messages').getByText('那就慢慢来').waitFor()
    await page().getByRole('button', { name: 'AI总结' }).click()
    await page().getByRole('radio', { name: '自定义时间' }).click()
    await page().getByRole('button', { name: '梳理' }).click()
    if (model) {
      // The server also finishes a summary after a lost connection.
      await lastAnswer().getByText('慢慢来').waitFor()
      proxy.cut()
    }
    await lastAnswer().getByRole('button', { name: '复制' }).waitFor()
    const summary = await lastAnswer().locator('.rich-text p').first().innerText()
    await goBack(lin)
    await page().getByRole('button', { name: 'AI总结' }).click()
    await lastAnswer().getByText(summary).waitFor()

    // People who are not in a group get no summary of it.
    const { chat, people } = app.services
    const group = chat.groups
      .list(people.byUserName('linxm').userCode)
      .find(({ name }) => name === '客户端小组')!
    const gao = await app.phoneOf('gaoyh')
    const query = new URLSearchParams({ converType: 'GROUP', groupId: group.groupID, name: '客户端小组' })
    await gao.goto(`${app.url}/subPackages/TUI-Chat/newChat/components/aiSum/index?${query}`)
    await top(gao).getByRole('radio', { name: '本月' }).click()
    await top(gao).getByRole('button', { name: '梳理' }).click()
    await top(gao).getByText('聊天解析异常，或当前时间没有聊天记录').waitFor()
    expect(app.errors).toEqual([])
  } finally {
    proxy.close()
    await app.close()
    model?.close()
  }
})
