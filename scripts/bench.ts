/** Measures the speed of chats: `npm run bench` prints the results. */
import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import { TYPES } from '../src/chat/client/types'
import { startApp } from '../tests/app'

const app = await startApp()
const { people, chat } = app.services
const userCodeOf = (userName: string) => people.byUserName(userName).userCode
const [reader, writer] = [userCodeOf('linxm'), userCodeOf('zhaozx')]

const sampleText = '今天下午三点开会请大家准时参加项目进度已经更新收到好的没问题稍后发给你报销单审批通过了'
/** Sends a picture for every 12th `index`, otherwise a short or long text. */
function sendMessage(from: string, to: string, index: number) {
  const length = index % 5 ? (index * 7) % 30 : (index * 13) % 160
  const picture = { url: '/icon.svg', width: 600, height: 300 + (index % 7) * 100 }
  chat.threads.append({
    ID: randomUUID(),
    from,
    to,
    conversationType: TYPES.C2C,
    ...(index % 12
      ? { type: TYPES.TEXT, payload: { text: `${index} ${sampleText.repeat(4).slice(0, length)}` } }
      : { type: TYPES.IMAGE, payload: { imageInfoArray: [picture] } }),
  })
}
function addConversation(peer: string, count: number) {
  for (let index = 1; index <= count; index++)
    if (index % 5 < 3) sendMessage(peer, reader, index)
    else sendMessage(reader, peer, index)
}
addConversation(userCodeOf('chenyn'), 100)
addConversation(writer, 10_000)

const phone = await app.phoneOf('linxm')
await phone.getByRole('button', { name: '赵子轩' }).first().waitFor()
// The compiler adds calls of `__name`, which doesn't exist in the page.
await phone.evaluate('globalThis.__name = marked => marked')

/** Returns the time in ms from the tap until the newest message is shown at the end of the list. */
async function measureOpening(name: string) {
  const time = await phone.evaluate(async name => {
    const row = [...document.querySelectorAll('button')].find(({ innerText }) => innerText.includes(name))!
    const start = performance.now()
    row.click()
    for (;;) {
      await new Promise(requestAnimationFrame)
      const last = [...document.querySelectorAll('.page:not(.covered) article')].at(-1)
      if (!last || getComputedStyle(last).visibility === 'hidden') continue
      const { bottom } = last.getBoundingClientRect()
      const end = last.closest('main')!.getBoundingClientRect().bottom
      if (bottom <= end && bottom > end - 40) return performance.now() - start
    }
  }, name)
  await pause(500)
  return time
}

/** Scrolls up by `pixels` per frame, like a finger. `strayed` is the largest unexpected shift of a message. */
const scroll = (pixels: number) =>
  phone.evaluate(async pixels => {
    const list = document.querySelector('.page:not(.covered) article')!.closest('.list')!
    const middle = list.getBoundingClientRect().top + list.clientHeight / 2
    const found = { drawn: 0, strayed: 0, blank: 0 }
    for (let frame = 0; frame < 300; frame++) {
      const rows = [...list.querySelectorAll('article')].map(row => ({
        row,
        place: row.getBoundingClientRect(),
      }))
      const middleRow = rows.find(({ place }) => place.top <= middle && place.bottom >= middle)
      const scrolled = Math.min(pixels, list.scrollTop)
      list.scrollTop -= scrolled
      await new Promise(requestAnimationFrame)
      await new Promise(resolve => setTimeout(resolve))
      found.drawn = Math.max(found.drawn, rows.length)
      if (!middleRow) found.blank++
      else if (middleRow.row.isConnected) {
        const strayed = Math.abs(middleRow.row.getBoundingClientRect().top - middleRow.place.top - scrolled)
        found.strayed = Math.max(found.strayed, Math.round(strayed * 10) / 10)
      }
    }
    return found
  }, pixels)

interface TraceEvent {
  name: string
  pid: number
  tid: number
  ts: number
  tdur?: number
}
/** Measures the longest frame during an action, in ms of CPU time, so that other programs don't affect it. */
async function withLongestFrame(action: () => Promise<object>) {
  await app.browser.startTracing(phone, { categories: ['toplevel', 'cc'] })
  const found = await action()
  const trace = JSON.parse(String(await app.browser.stopTracing())) as { traceEvents: TraceEvent[] }
  const events = trace.traceEvents.sort((one, other) => one.ts - other.ts)
  const page = events.find(({ name }) => name === 'ProxyMain::BeginMainFrame')!
  let [frame, longest] = [0, 0]
  for (const { name, pid, tid, tdur = 0 } of events) {
    if (pid !== page.pid || tid !== page.tid) continue
    if (name === 'ProxyMain::BeginMainFrame') frame = 0
    if (name === 'ThreadControllerImpl::RunTask') longest = Math.max(longest, (frame += tdur / 1000))
  }
  return { longestFrame: Math.round(longest), ...found }
}

const openingTimes: Record<string, number[]> = { 陈一诺: [], 赵子轩: [] }
for (let run = 0; run < 12; run++)
  for (const name in openingTimes) {
    openingTimes[name].push(await measureOpening(name))
    await phone.goBack()
    await pause(500)
  }
const [short, long] = Object.values(openingTimes).map(
  runs => runs.sort((one, other) => one - other)[runs.length / 2],
)
console.log(`Opens 100 messages in ${short.toFixed()} ms, 10,000 in ${long.toFixed()} ms`)

console.log('On a processor four times slower:')
const processor = await phone.context().newCDPSession(phone)
await processor.send('Emulation.setCPUThrottlingRate', { rate: 4 })
await measureOpening('赵子轩')
console.log('reading back, older messages come in front:', await withLongestFrame(() => scroll(20)))
console.log('a fling through 30,000 pixels:', await withLongestFrame(() => scroll(100)))

await phone.goBack()
await pause(500)
await measureOpening('赵子轩')
const burst = await withLongestFrame(async () => {
  const start = performance.now()
  for (let index = 10_001; index <= 10_100; index++) {
    sendMessage(writer, reader, index)
    await pause(5)
  }
  // Polls only the last message, since each check adds load to the page.
  await phone.waitForFunction(
    () => [...document.querySelectorAll('article')].at(-1)?.textContent?.includes('10100 '),
    undefined,
    { polling: 100 },
  )
  return { shownAfter: Math.round(performance.now() - start) }
})
console.log('100 messages arrive within half a second:', burst)

const firstNumber = async () =>
  parseInt(await phone.locator('.page:not(.covered) .bubble').first().innerText())
while (!((await firstNumber()) < 8000)) await scroll(500)
await phone.locator('.page:not(.covered) .bubble').nth(10).dispatchEvent('pointerdown')
for (const event of ['pointerdown', 'click'])
  await phone.getByRole('button', { name: '多选' }).dispatchEvent(event)
// Finds the checkbox before the measurement, since the search adds load to the page.
const selectAll = (await phone.getByRole('checkbox', { name: '全选' }).elementHandle())!
const selecting = await withLongestFrame(() =>
  selectAll.evaluate(async button => {
    ;(button as HTMLElement).click()
    await new Promise(resolve => setTimeout(resolve, 500))
    return { all: button.ariaChecked }
  }),
)
console.log('choosing 2,000 messages at once:', selecting)

await app.close()
process.exit()
