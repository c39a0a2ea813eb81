import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { serve } from '../server/http/serve'
import { drag, messageField, sendText, startApp, top } from './app'
import { openFlakyProxy } from './flakyProxy'

const app = await startApp()
afterAll(app.close)

/** Opens a chat on a phone whose sounds can be checked. */
async function chatOf(userName: string, other: string, url = app.url) {
  const phone = await app.phoneOf(userName, url)
  await phone.addInitScript(() => {
    const sounds: HTMLAudioElement[] = []
    const HeldAudio = class extends Audio {
      constructor() {
        super()
        sounds.push(this)
      }
    }
    Object.assign(window, { sounds, Audio: HeldAudio })
  })
  await app.openChat(phone, other)
  return phone
}

/** Returns the server's address and the duration of the playing sound. */
const playingSound = (phone: Page) =>
  phone.evaluate(() => {
    const { sounds } = window as unknown as { sounds: HTMLAudioElement[] }
    const sound = sounds.find(({ currentTime }) => currentTime > 0)
    return sound && { from: new URL(sound.src).origin, duration: sound.duration }
  })

const voices = (phone: Page) => top(phone).getByRole('button', { name: /(播放|暂停)语音/ })

const talkButton = (phone: Page) => top(phone).getByRole('button', { name: '按住说话' })

/** Records until the phone shows this duration, then drags the finger up. The returned `lift` ends the recording. */
async function recordVoice(phone: Page, length: string, { up = 0 } = {}) {
  const { x, y } = (await talkButton(phone).boundingBox())!
  await phone.mouse.move(x + 50, y + 20)
  await phone.mouse.down()
  await phone.getByText(length).waitFor()
  if (up) await phone.mouse.move(x + 50, y + 20 - up, { steps: 5 })
  return { lift: () => phone.mouse.up() }
}

it('sends a voice message, which can be played, also from another address of the server', async () => {
  const [lin, chen] = [await chatOf('linxm', 'chenyn'), await chatOf('chenyn', 'linxm')]
  await top(lin).getByRole('button', { name: '语音' }).click()

  const cancelledVoice = await recordVoice(lin, '1″', { up: 150 })
  await lin.getByText('松开手指，取消发送').waitFor()
  await cancelledVoice.lift()
  await talkButton(lin).click()
  await lin.getByText('录音时间太短').waitFor()
  const sentVoice = await recordVoice(lin, '2″', { up: 50 })
  await lin.getByText('上划可取消').waitFor()
  await sentVoice.lift()

  await voices(chen).click()
  await expect.poll(() => playingSound(chen)).toMatchObject({ from: app.url })
  expect((await playingSound(chen))!.duration).toBeGreaterThan(1.5)
  for (const phone of [lin, chen]) expect(await voices(phone).count()).toBe(1)

  // The company's server has moved to another address.
  const moved = await serve(app.services)
  const later = await chatOf('chenyn', 'linxm', moved.url)
  await voices(later).click()
  await expect.poll(() => playingSound(later)).toMatchObject({ from: moved.url })
  await moved.close()
  expect(app.errors).toEqual([])
})

it('restores a refused text in the input, and sends text and voice again later', async () => {
  const [lin, wu] = ['linxm', 'wujj'].map(name => app.services.people.byUserName(name).userCode)
  const phone = await chatOf('linxm', 'wujj')
  const field = messageField(phone)
  const send = top(phone).getByRole('button', { name: '发送', exact: true })
  const arrived = () =>
    app.services.chat.threads
      .history(wu, `C2C${lin}`, '')
      .messageList.map(({ type, payload }) => ('text' in payload ? payload.text : type))
  const before = arrived()

  app.services.chat.friends.block(wu, [lin])
  await field.fill('明天见')
  await send.click()
  await phone.getByText('消息发送失败').waitFor()
  await expect.poll(() => field.inputValue()).toBe('明天见')
  await field.fill('明天见\n九点')
  await top(phone).getByRole('button', { name: '语音' }).click()
  const voice = await recordVoice(phone, '1″')
  await voice.lift()
  await top(phone).getByText('发送失败，点击重发').waitFor()

  app.services.chat.friends.unblock(wu, [lin])
  await top(phone).getByText('发送失败，点击重发').click()
  await expect.poll(arrived).toEqual([...before, 'TIMSoundElem'])
  await top(phone).getByRole('button', { name: '键盘' }).click()
  await send.click()
  await expect.poll(arrived).toEqual([...before, 'TIMSoundElem', '明天见', '九点'])
  expect(await field.inputValue()).toBe('')
})

it('replaces the keyboard with emojis and back, without moving the chat', async () => {
  const phone = await chatOf('linxm', 'chenyn')
  const field = messageField(phone)
  const button = (name: string) => top(phone).getByRole('button', { name, exact: true })
  /** The keyboard reduces the height of the window. */
  const keyboard = (height: number) => phone.setViewportSize({ width: 375, height: 812 - height })
  const bottom = async () => {
    const { y, height } = (await field.boundingBox())!
    return Math.round(y + height)
  }
  const distanceToEnd = () =>
    top(phone)
      .locator('.list')
      .evaluate(list => Math.round(list.scrollHeight - list.clientHeight - list.scrollTop))

  await sendText(phone, '很长的一段话\n'.repeat(40))
  await field.tap()
  await keyboard(300)
  await expect.poll(bottom).toBeLessThan(512)
  const place = await bottom()
  const checkPosition = async () => {
    await expect.poll(bottom).toBe(place)
    await expect.poll(distanceToEnd).toBe(0)
  }
  // Measured in the page: on a busy machine, the app would no longer expect the keyboard to close.
  const bottomAfterTap = field.evaluate(
    element =>
      new Promise(resolve => {
        const measure = () => resolve(Math.round(element.getBoundingClientRect().bottom))
        document.addEventListener('click', () => setTimeout(measure, 100), { once: true })
      }),
  )
  await button('表情').tap()
  expect(await bottomAfterTap).toBe(place)
  await keyboard(0)
  await checkPosition()
  await button('🎉').tap()
  await button('键盘').tap()
  await keyboard(300)
  await button('表情').waitFor()
  await checkPosition()
  expect(await field.inputValue()).toBe('🎉')

  // If the user has scrolled up, the lowest visible message stays in sight when the keyboard opens.
  await keyboard(0)
  await expect.poll(bottom).toBe(place + 300)
  const finger = await drag(phone, 100, 200, 240, 300, 400)
  await expect.poll(distanceToEnd).toBeGreaterThan(100)
  const distance = await distanceToEnd()
  await keyboard(300)
  await expect.poll(distanceToEnd).toBe(distance)
  await finger.lift()
  // Right after a drag, Chromium ignores taps.
  await phone.waitForTimeout(300)
  await button('表情').tap()
  await keyboard(0)
  await button('键盘').tap()
  await keyboard(300)
  await expect.poll(distanceToEnd).toBe(distance)

  // If the user scrolls before the keyboard closes, the text stays in place, and more text appears below.
  await drag(phone, 100, 200, 240, 300, 400)
  await expect.poll(distanceToEnd).toBeGreaterThan(distance + 100)
  const newDistance = await distanceToEnd()
  await keyboard(0)
  await expect.poll(distanceToEnd).toBe(newDistance - 300)
})

it('scrolls to the last emoji', async () => {
  const phone = await chatOf('linxm', 'chenyn')
  await top(phone).getByRole('button', { name: '表情', exact: true }).tap()
  const last = top(phone).getByRole('button', { name: '🚀', exact: true })
  await last.waitFor()
  await drag(phone, 100, 780, 720, 660, 600)
  const bottom = async () => {
    const { y, height } = (await last.boundingBox())!
    return y + height
  }
  await expect.poll(bottom).toBeLessThan(812)

  // A split screen also reduces the height of the window, but does not restore it like a closing keyboard.
  await messageField(phone).tap()
  await phone.setViewportSize({ width: 375, height: 500 })
  await top(phone).getByRole('button', { name: '表情', exact: true }).tap()
  const panel = async () =>
    (await top(phone).getByRole('button', { name: '删除', exact: true }).boundingBox())!.y
  await expect.poll(panel).toBeLessThan(500)
})

it('sends a voice message that failed offline, after a restart', async () => {
  const proxy = await openFlakyProxy(Number(new URL(app.url).port))
  const url = `http://127.0.0.1:${proxy.port}`
  const [wu, zhao] = [await chatOf('wujj', 'zhaozx', url), await chatOf('zhaozx', 'wujj')]
  await top(wu).getByRole('button', { name: '语音' }).click()
  await talkButton(wu).waitFor()
  proxy.goOffline()
  await (await recordVoice(wu, '2″')).lift()
  await top(wu).getByText('发送失败').waitFor({ timeout: 20_000 })
  await wu.close()

  proxy.goOnline()
  const again = await wu.context().newPage()
  await again.goto(url)
  await app.openChat(again, 'zhaozx')
  await top(again).getByText('发送失败').click()
  await voices(zhao).click()
  await expect.poll(() => playingSound(zhao)).toMatchObject({ from: app.url })
  proxy.close()
})
