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
  send('早', sunrx)
  const lin = await app.phoneOf('linxm')
  const requests: (() => void)[] = []
  await lin.routeWebSocket(/api.chat$/, phone => {
    const server = phone.connectToServer()
    phone.onMessage(text => {
      const { id, name } = JSON.parse(String(text)) as { id: number; name: string }
      if (name !== 'history') return server.send(text)
      // The first request for messages fails. Later ones wait.
      if (!requests.length) phone.send(JSON.stringify({ items: [{ id, code: 1 }] }))
      requests.push(() => server.send(text))
    })
  })
  await lin.goto(`${app.url}/subPackages/TUI-Chat/chat?conversationID=C2C${sunrx}`)
  await lin.getByRole('button', { name: '重新加载' }).waitFor()
  await lin.reload()
  await expect.poll(() => requests.length).toBe(2)
  send('刚才')
  send('在吗', sunrx)
  const newest = top(lin).getByText('刚才', { exact: true })
  await newest.dispatchEvent('pointerdown')
  await lin.getByRole('button', { name: '复制' }).waitFor()
  // What isn't shown yet stays unread.
  expect(unreadCount()).toBe(2)
  requests[1]()
  await top(lin).getByText('早19', { exact: true }).waitFor()
  await expect.poll(() => newest.isVisible()).toBe(true)
  await expect.poll(unreadCount).toBe(0)
})

it('finds the texts before many notices while these are hidden', async () => {
  const { chat, people } = app.services
  const [from, to] = ['linxm', 'zhaozx'].map(name => people.byUserName(name).userCode)
  const message = { from, to, conversationType: TYPES.C2C }
  chat.threads.append({ ...message, ID: 'text', type: TYPES.TEXT, payload: { text: '很久以前' } })
  const payload = { description: 'approval', data: '{}', extension: '' }
  for (let number = 0; number < 100; number++)
    chat.threads.append({ ...message, ID: `notice ${number}`, type: TYPES.CUSTOM, payload })
  const lin = await app.phoneOf('linxm')
  await app.openChat(lin, 'zhaozx')
  await lin.getByRole('button', { name: '精简' }).click()
  await top(lin).getByText('很久以前').waitFor()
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
