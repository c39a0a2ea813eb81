import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { drag, goBack, sendText, startApp, waitForTitle, top } from './app'
import { openFlakyProxy } from './flakyProxy'

const app = await startApp()
afterAll(app.close)

const group = '客户端小组'
const open = (phone: Page, name: string) => top(phone).getByRole('button', { name }).first().click()
const message = (phone: Page, text: string) => top(phone).getByRole('article').filter({ hasText: text })

async function write(phone: Page, text: string) {
  await sendText(phone, text)
  await message(phone, text).waitFor()
}

it('sends messages of two people to the right conversation when they switch between pages', async () => {
  const proxy = await openFlakyProxy(Number(new URL(app.url).port))
  const lin = await app.phoneOf('linxm')
  const chen = await app.phoneOf('chenyn', `http://127.0.0.1:${proxy.port}`)

  await open(lin, '陈一诺')
  await write(lin, '下午的会改到几点？')
  await message(lin, '下午的会改到几点？').getByText('未读').waitFor()
  await open(chen, '林小满')
  await message(lin, '下午的会改到几点？').getByText('已读').waitFor()
  await write(chen, '四点')
  await message(lin, '四点').waitFor()

  await goBack(lin)
  await open(lin, group)
  await waitForTitle(lin, group)
  await goBack(chen)
  await open(chen, group)
  proxy.goOffline()
  await write(lin, '四点开会')
  await sendText(chen, '我晚到五分钟')
  await message(chen, '我晚到五分钟').getByLabel('发送中').waitFor()
  proxy.goOnline()
  await message(chen, '四点开会').waitFor()
  await message(lin, '我晚到五分钟').getByText('陈一诺').waitFor()

  await goBack(chen)
  await open(chen, '林小满')
  await write(chen, '资料发你了')
  await lin.getByRole('button', { name: '陈一诺 资料发你了' }).click()
  await waitForTitle(lin, '陈一诺')
  await message(lin, '资料发你了').waitFor()
  await goBack(lin)
  await waitForTitle(lin, group)
  await write(lin, '大家会上见')
  await goBack(chen)
  await open(chen, group)
  await message(chen, '大家会上见').waitFor()

  await lin.reload()
  await waitForTitle(lin, group)
  await message(lin, '大家会上见').waitFor()
  expect(app.errors).toEqual([])
  proxy.close()
})

it('keeps the position while the user reads old messages, and otherwise shows the newest one', async () => {
  const { people, chat } = app.services
  const codeOf = (userName: string) =>
    people.user(people.accounts.find({ where: { userName } })!.id)!.userCode
  const write = (text: string) =>
    chat.threads.append({
      ID: text,
      from: codeOf('wujj'),
      to: codeOf('zhaozx'),
      conversationType: 'C2C',
      type: 'TIMTextElem',
      payload: { text },
    })
  for (let count = 1; count <= 120; count++) write(`第${count}句`)

  const zhao = await app.phoneOf('zhaozx')
  const placeOf = (text: string) =>
    message(zhao, text).evaluateAll(([row]) => row?.getBoundingClientRect().top ?? NaN)
  /** Returns the position of a message after the list has stopped moving. */
  async function restingPosition(text: string) {
    let [place, before] = [await placeOf(text), NaN]
    while (place !== before) {
      await zhao.evaluate(() => new Promise<void>(done => requestIdleCallback(() => setTimeout(done, 100))))
      ;[before, place] = [place, await placeOf(text)]
    }
    return place
  }
  const inSight = (text: string) =>
    expect
      .poll(async () => {
        const input = (await top(zhao).getByPlaceholder('请多发工单').boundingBox())!
        const y = await placeOf(text)
        return y >= 46 && y < input.y - 30
      })
      .toBe(true)

  await open(zhao, '吴俊杰')
  await inSight('第120句')
  await zhao.mouse.move(180, 300)
  while (!((await placeOf('第1句')) >= 46)) await zhao.mouse.wheel(0, -300)
  // At the very top, a new message would move the list by a pixel.
  await zhao.mouse.wheel(0, 20)
  const place = await restingPosition('第1句')
  write('有空吗')
  await top(zhao).getByText('1 条新消息').waitFor()
  expect(await restingPosition('第1句')).toBe(place)
  await top(zhao).getByText('1 条新消息').click()
  await inSight('有空吗')

  // If the chat scrolled under a finger, the tap would hit another message.
  const touchedPlace = await restingPosition('有空吗')
  const finger = await drag(zhao, 3, 300)
  write('还在吗')
  await message(zhao, '还在吗').waitFor()
  await zhao.waitForTimeout(300)
  expect(await placeOf('有空吗')).toBe(touchedPlace)
  await finger.lift()
  await inSight('还在吗')
  // A short scroll isn't undone afterwards.
  const endPlace = await restingPosition('还在吗')
  await (await drag(zhao, 3, 300, 320, 335)).lift()
  await zhao.waitForTimeout(300)
  expect(await restingPosition('还在吗')).toBeGreaterThan(endPlace)

  for (const [height, text] of [
    [480, '键盘打开了'],
    [812, '键盘又关上了'],
  ] as const) {
    await zhao.setViewportSize({ width: 375, height })
    await inSight('还在吗')
    write(text)
    await inSight(text)
  }
  expect(app.errors).toEqual([])
})
