import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import type { CloudFile } from '../src/api/records/cloud'
import { TYPES, type CustomMessagePayload, type MessageElement } from '../src/chat/client/types'
import { goBack, startApp, waitForTitle, top } from './app'

const app = await startApp()
const { people, chat, sessions } = app.services
afterAll(() => app.close())

const codeOf = (userName: string) => people.byUserName(userName).userCode
const [lin, chen, zhao] = ['linxm', 'chenyn', 'zhaozx'].map(codeOf)

let messageCount = 0
const appendMessage = (from: string, to: string, element: MessageElement) =>
  chat.threads.append({ ID: `message-${++messageCount}`, from, to, conversationType: TYPES.C2C, ...element })
const text = (words: string): MessageElement => ({ type: TYPES.TEXT, payload: { text: words } })

/** Contents of the last messages between two people, oldest first. */
const lastPayloads = (user: string, other: string, count: number) =>
  chat.threads.history(user, TYPES.C2C + other, '', count).messageList.map(({ payload }) => payload)

/** Uploads a file of Chen, and sends it to Lin. */
async function sendFile(name: string) {
  const form = new FormData()
  form.append('fileShowName', name)
  form.append('file', new File([name], name))
  const headers = { Authorization: sessions.start(people.byUserName('chenyn').userId) }
  const answer = await fetch(`${app.url}/api/system/list`, { method: 'POST', headers, body: form })
  const { data } = (await answer.json()) as { data: CloudFile }
  const file = { fileName: name, filePath: data.fileUrl, fileSize: 9, fileType: 'txt', fileId: data.pkid }
  const payload = { description: 'yunPan', extension: '', data: JSON.stringify(file) }
  appendMessage(chen, lin, { type: TYPES.CUSTOM, payload })
  return data.pkid
}

async function selectNewest(phone: Page, count: number) {
  await top(phone).locator('.bubble').last().dispatchEvent('pointerdown')
  await phone.getByRole('button', { name: '多选' }).click()
  const checkboxes = top(phone).locator('article').getByRole('checkbox')
  await checkboxes.last().waitFor()
  const all = await checkboxes.count()
  for (let index = all - count; index < all; index++) await checkboxes.nth(index).click()
}

async function forward(phone: Page, name: string, receiver: string) {
  await top(phone).getByRole('button', { name }).click()
  await waitForTitle(phone, '选择会话')
  await top(phone).getByRole('button', { name: receiver }).first().click()
}

it('forwards several messages, and retries only the one that failed', async () => {
  appendMessage(chen, lin, text('第一条'))
  const fileId = await sendFile('报价.txt')
  appendMessage(chen, lin, text('第三条'))
  const phone = await app.phoneOf('linxm')
  await app.openChat(phone, 'chenyn')
  await selectNewest(phone, 3)

  const copies = '**/system/list/copyFile**'
  await phone.route(copies, route => route.abort())
  await forward(phone, '逐一转发', '赵子轩')
  await phone.getByText('消息转发失败').waitFor()
  expect(lastPayloads(zhao, lin, 2)).toEqual([{ text: '第一条' }, { text: '第三条' }])
  const checkedBoxes = top(phone).getByRole('checkbox', { checked: true })
  await expect.poll(() => checkedBoxes.count()).toBe(1)

  await phone.unroute(copies)
  await forward(phone, '逐一转发', '赵子轩')
  await phone.getByText('消息转发成功').waitFor()
  await expect.poll(() => top(phone).getByRole('checkbox').count()).toBe(0)
  const [before, sent] = lastPayloads(zhao, lin, 2) as [unknown, CustomMessagePayload]
  expect(before).toEqual({ text: '第三条' })
  const copy = JSON.parse(sent.data) as { fileId: string; fileName: string }
  expect(copy.fileName).toBe('报价.txt')
  // Each chat has its own copy of the file.
  expect(copy.fileId).not.toBe(fileId)
  expect(JSON.stringify(lastPayloads(lin, chen, 2)[0])).toContain(fileId)
  expect(app.errors).toEqual([])
})

it('keeps the conversations in place while the user chooses one to forward to', async () => {
  appendMessage(chen, lin, text('只给赵子轩'))
  const phone = await app.phoneOf('linxm')
  await app.openChat(phone, 'chenyn')
  await selectNewest(phone, 1)
  await top(phone).getByRole('button', { name: '逐一转发' }).click()
  await waitForTitle(phone, '选择会话')
  // During the page transition, taps are ignored.
  await phone.waitForTimeout(500)
  const row = (await top(phone).getByRole('button', { name: '赵子轩' }).first().boundingBox())!
  appendMessage(codeOf('mawj'), lin, text('在吗'))
  await phone.waitForTimeout(300)
  await phone.touchscreen.tap(row.x + 100, row.y + 30)
  await phone.getByText('消息转发成功').waitFor()
  expect(lastPayloads(zhao, lin, 1)).toEqual([{ text: '只给赵子轩' }])
  expect(app.errors).toEqual([])
})

it('opens a forwarded history inside of another one, and goes back', async () => {
  appendMessage(zhao, lin, text('最里面的一条'))
  const phone = await app.phoneOf('linxm')
  await app.openChat(phone, 'zhaozx')
  await selectNewest(phone, 1)
  await forward(phone, '合并转发', '赵子轩')
  await top(phone).getByText('林小满与赵子轩[聊天记录]').waitFor()
  await selectNewest(phone, 2)
  await forward(phone, '合并转发', '孙若溪')
  await phone.getByText('消息转发成功').waitFor()

  const receiver = await app.phoneOf('sunrx')
  await app.openChat(receiver, 'linxm')
  const history = top(receiver).getByRole('button', { name: '林小满与赵子轩[聊天记录]' })
  expect(await history.innerText()).toContain('赵子轩：最里面的一条\n林小满：[聊天记录-转发]')
  await history.click()
  await waitForTitle(receiver, '林小满与赵子轩[聊天记录]')
  const lines = top(receiver).locator('article')
  await expect.poll(() => lines.count()).toBe(2)
  await history.click()
  await expect.poll(() => lines.count()).toBe(1)
  await receiver.reload()
  await expect.poll(() => lines.allInnerTexts()).toEqual([expect.stringContaining('最里面的一条')])
  await goBack(receiver)
  await expect.poll(() => lines.count()).toBe(2)
  await goBack(receiver)
  await waitForTitle(receiver, '林小满')
  expect(app.errors).toEqual([])
})
