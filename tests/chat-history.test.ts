import { afterAll, expect, it } from 'vitest'
import { TYPES } from '../src/chat/client/types'
import { sendText, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(() => app.close())

it('finds files by their names and forwards them, but no recalled messages', async () => {
  const { chat, people } = app.services
  const [lin, chen, zhao] = ['linxm', 'chenyn', 'zhaozx'].map(name => people.byUserName(name).userCode)
  const file = {
    fileName: '门店报价.docx',
    filePath: `${app.url}/files/1.docx`,
    fileType: 'docx',
    fileId: '',
  }
  const payload = { description: 'yunPan', extension: '', data: JSON.stringify(file) }
  const draft = { from: chen, to: lin, conversationType: TYPES.C2C }
  for (let count = 0; count < 9; count++) {
    const message = { ...draft, ID: `said-${count}`, type: TYPES.TEXT, payload: { text: '收到' } }
    chat.history.addMessage(chat.threads.append(message))
  }
  chat.history.addMessage(chat.threads.append({ ...draft, ID: 'price-list', type: TYPES.CUSTOM, payload }))

  const writer = await app.phoneOf('chenyn')
  await app.openChat(writer, 'linxm')
  const saved = writer.waitForResponse('**/imCallback/v1/syncIMInfo')
  await sendText(writer, '报价先别发出去')
  await saved

  const phone = await app.phoneOf('linxm')
  await phone.goto(`${app.url}/friend_packages/friend-list/user-basic/index?code=${chen}`)
  await top(phone).getByText('查找聊天记录').click()
  await waitForTitle(phone, '聊天记录')
  const search = async (words: string) => {
    await top(phone).getByPlaceholder('请输入关键字').fill(words)
    await top(phone).getByRole('button', { name: '搜索' }).click()
  }
  const found = top(phone).locator('article')
  const forward = top(phone).getByRole('button', { name: '转发' })
  await top(phone).getByText('没有更多了').scrollIntoViewIfNeeded()
  await top(phone)
    .locator('main')
    .evaluate(list => list.scrollTo(0, list.scrollHeight))
  const [oldest, button] = [(await found.last().boundingBox())!, (await forward.boundingBox())!]
  expect(oldest.y + oldest.height).toBeLessThan(button.y)

  await search('报价')
  await expect.poll(() => found.count()).toBe(2)

  chat.threads.recall(chen, chat.threads.history(lin, TYPES.C2C + chen, '', 1).messageList[0].ID)
  await search('报价')
  await expect.poll(() => found.allInnerTexts()).toEqual([expect.stringContaining('门店报价.docx')])

  await forward.click()
  await phone.getByText('请选择').waitFor()
  await top(phone).getByRole('checkbox', { name: '全选' }).click()
  await forward.click()
  await waitForTitle(phone, '选择会话')
  await top(phone).getByRole('checkbox', { name: '选择赵子轩' }).click()
  await top(phone).getByRole('button', { name: '发送' }).click()
  await phone.getByText('发送成功').waitFor()
  const [sent] = chat.threads.history(zhao, TYPES.C2C + lin, '', 1).messageList
  expect(sent.payload).toMatchObject({ data: expect.stringContaining(file.filePath) })
  expect(app.errors).toEqual([])
})
