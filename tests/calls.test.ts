import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { startApp, waitForTitle, top } from './app'
import { openFlakyProxy } from './flakyProxy'

const app = await startApp()
afterAll(app.close)

const button = (phone: Page, name: string | RegExp) => phone.getByRole('button', { name, exact: true })

/** Returns how many other people's videos are playing. */
const playingVideos = (phone: Page) =>
  phone.evaluate(
    () =>
      [...document.querySelectorAll('video')].filter(
        video => !video.muted && video.videoWidth && video.currentTime,
      ).length,
  )

it('calls a group: one member answers on one of two devices, one declines, and the caller disconnects', async () => {
  const { chat, people } = app.services
  const [lin, chen, wu] = ['linxm', 'chenyn', 'wujj'].map(name => people.byUserName(name).userCode)
  const groupID = 'group-of-calls'
  chat.groups.create(lin, { groupID, name: '发布小组', type: 'Work', memberIDs: [chen, wu] })
  const group = `/subPackages/TUI-Chat/chat?conversationID=GROUP${groupID}`

  const caller = await app.phoneOf('linxm')
  const phones = { phone: await app.phoneOf('chenyn'), tablet: await app.phoneOf('chenyn') }
  const other = await app.phoneOf('wujj')
  await caller.goto(app.url + group)
  await button(caller, '更多').click()
  await button(caller, '视频通话').click()
  await waitForTitle(caller, '选择成员')
  for (const name of ['陈一诺', '吴俊杰']) await top(caller).getByRole('button', { name }).click()
  await button(caller, '确定(2)').click()

  for (const phone of [phones.phone, phones.tablet, other]) await button(phone, '接听').waitFor()
  await button(phones.tablet, '接听').click()
  await button(phones.phone, '接听').waitFor({ state: 'detached' })
  await button(other, '拒绝').click()
  for (const phone of [caller, phones.tablet]) await expect.poll(() => playingVideos(phone)).toBe(1)

  // A minimized call also ends when the caller disconnects.
  await phones.tablet.getByRole('button', { name: '缩小通话' }).click()
  await caller.context().close()
  await button(phones.tablet, '回到通话').waitFor({ state: 'detached' })
  await phones.tablet.goto(app.url + group)
  await top(phones.tablet).getByText('结束群聊').waitFor()
  expect(
    await top(phones.tablet)
      .getByText(/结束群聊|无应答|拒绝通话/)
      .count(),
  ).toBe(1)
  expect(app.errors).toEqual([])
})

it('ends a voice recording when a call is answered, and allows no other during the call', async () => {
  const [lin, chen] = [await app.phoneOf('linxm'), await app.phoneOf('chenyn')]
  await app.openChat(lin, 'chenyn')
  await app.openChat(chen, 'linxm')
  await button(chen, '语音').click()
  const talkButton = (await button(chen, '按住说话').boundingBox())!
  const hold = async () => {
    await chen.mouse.move(talkButton.x + 50, talkButton.y + 20)
    await chen.mouse.down()
  }
  await hold()
  await chen.getByText('正在录音').waitFor()
  await button(lin, '更多').click()
  await button(lin, '语音通话').click()
  // The mouse still holds the record button, so the answer button gets its events directly.
  for (const event of ['pointerdown', 'click']) await button(chen, '接听').dispatchEvent(event)
  await chen.getByText('正在录音').waitFor({ state: 'detached' })
  await chen.mouse.up()

  await button(chen, '缩小通话').click()
  await hold()
  await chen.getByText('你正在通话中').waitFor()
  await chen.mouse.up()
  await button(lin, '挂断').click()
  await button(chen, '回到通话').waitFor({ state: 'detached' })
  await hold()
  await chen.getByText('1″').waitFor()
  await chen.mouse.up()
  await top(lin).getByRole('button', { name: '播放语音' }).waitFor()
  expect(await top(chen).getByRole('button', { name: '播放语音' }).count()).toBe(1)
  expect(app.errors).toEqual([])
})

it('answers a call although the response is lost, and ends it when the other person disconnects', async () => {
  const proxy = await openFlakyProxy(Number(new URL(app.url).port))
  const [lin, chen] = [
    await app.phoneOf('linxm', `http://127.0.0.1:${proxy.port}`),
    await app.phoneOf('chenyn'),
  ]
  const state = lin.getByRole('dialog', { name: '通话' }).getByRole('status')
  await app.openChat(chen, 'linxm')
  await button(chen, '更多').click()
  await button(chen, '语音通话').click()
  // The first touch loads the styles of toasts, which is not possible once responses are lost.
  await button(lin, '缩小通话').click()
  await lin.locator('link[rel=stylesheet][href*="vantToasts"]').waitFor({ state: 'attached' })
  await button(lin, '回到通话').click()
  await lin.waitForLoadState('networkidle')
  proxy.loseResponses()
  await button(lin, '接听').click()
  for (const phone of [lin, chen]) await button(phone, '挂断').waitFor()
  await expect.poll(() => state.textContent()).toMatch(/^00:/)

  const records = () =>
    top(chen)
      .getByText(/通话时长/)
      .count()
  const before = await records()
  proxy.goOffline()
  // The reload leaves the call at once. Otherwise, the server would notice after 15 s.
  await chen.reload()
  await expect.poll(records, { timeout: 12_000 }).toBe(before + 1)
  await lin.getByText('网络不稳定，正在重连').waitFor()
  await state.waitFor({ state: 'detached' })
  proxy.close()
  expect(app.errors).toEqual([])
})
