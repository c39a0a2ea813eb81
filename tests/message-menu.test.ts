import { afterAll, expect, it } from 'vitest'
import { TYPES } from '../src/chat/client/types'
import { messageField, sendText, startApp, top } from './app'

const app = await startApp()
afterAll(() => app.close())

it('keeps the menu of a message open while new messages arrive, and then scrolls to them', async () => {
  const [lin, chen] = [await app.phoneOf('linxm'), await app.phoneOf('chenyn')]
  await app.openChat(lin, 'chenyn')
  await app.openChat(chen, 'linxm')
  const bubble = top(lin).locator('.bubble').last()
  await bubble.dispatchEvent('pointerdown')
  const copy = lin.getByRole('button', { name: '复制' })
  await copy.waitFor()
  const place = await copy.boundingBox()

  for (const text of ['一', '二', '三']) await sendText(chen, text)
  await top(lin).getByText('3 条新消息').waitFor()
  expect(await copy.boundingBox()).toEqual(place)

  await copy.click()
  await expect.poll(() => top(lin).getByText('三', { exact: true }).isVisible()).toBe(true)
  await expect.poll(() => top(lin).getByText('3 条新消息').count()).toBe(0)
  expect(app.errors).toEqual([])
})

it('opens at the newest message, also if one was held before the others were loaded', async () => {
  const { chat, people } = app.services
  const [linxm, sunrx] = ['linxm', 'sunrx'].map(name => people.byUserName(name).userCode)
  const send = (ID: string, from = linxm) => {
    const to = from === linxm ? sunrx : linxm
    const payload = { text: ID }
    chat.threads.append({ ID, from, to, conversationType: TYPES.C2C, type: TYPES.TEXT, payload })
  }
  const unreadCount = () => chat.threads.conversation(linxm, `C2C${sunrx}`).unreadCount
  for (let number = 0; number < 20; number++) send(`早${number}`)
  const lin = await app.phoneOf('linxm')
  let load = () => {}
  await lin.routeWebSocket(/api.chat$/, phone => {
    const server = phone.connectToServer()
    phone.onMessage(text => {
      if (String(text).includes('"history"')) load = () => server.send(text)
      else server.send(text)
    })
  })
  await lin.goto(`${app.url}/subPackages/TUI-Chat/chat?conversationID=C2C${sunrx}`)
  await expect.poll(() => String(load)).toContain('send')
  send('刚才')
  send('在吗', sunrx)
  const newest = top(lin).getByText('刚才', { exact: true })
  await newest.dispatchEvent('pointerdown')
  await lin.getByRole('button', { name: '复制' }).waitFor()
  // What isn't shown yet stays unread.
  expect(unreadCount()).toBeGreaterThan(0)
  load()
  await top(lin).getByText('早19', { exact: true }).waitFor()
  await expect.poll(() => newest.isVisible()).toBe(true)
  await expect.poll(unreadCount).toBe(0)
})

it('shows that the user has been removed from a group', async () => {
  const { chat, people } = app.services
  const [linxm, chenyn] = ['linxm', 'chenyn'].map(name => people.byUserName(name).userCode)
  const { groupID } = chat.groups.list(chenyn).find(({ name }) => name === '客户端小组')!
  const phone = await app.phoneOf('chenyn')
  await phone.goto(`${app.url}/subPackages/TUI-Chat/chat?conversationID=${TYPES.GROUP}${groupID}`)
  const field = messageField(phone)
  await field.waitFor()
  await top(phone).locator('.bubble').first().waitFor()

  chat.groups.remove(linxm, groupID, [chenyn])
  await top(phone).getByText('你已不在该群聊中').waitFor()
  expect(await top(phone).locator('.bubble').count()).toBeGreaterThan(0)

  await phone.reload()
  await top(phone).getByText('你不在该群聊中').waitFor()
  expect(await field.count()).toBe(0)
})
