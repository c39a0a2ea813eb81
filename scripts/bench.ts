/** How quick a conversation is: `npm run bench` prints the figures. */
import { randomUUID } from 'node:crypto'
import { setTimeout as pause } from 'node:timers/promises'
import { TYPES } from '../src/chat/client/types'
import { startApp } from '../tests/app'

const app = await startApp()
const { people, chat } = app.services
const codeOf = (userName: string) => people.byUserName(userName).userCode
const [reader, writer] = [codeOf('linxm'), codeOf('zhaozx')]

const words = '今天下午三点开会请大家准时参加项目进度已经更新收到好的没问题稍后发给你报销单审批通过了'
/** Short and long texts, and a picture now and then. */
function say(from: string, to: string, index: number) {
  const length = index % 5 ? (index * 7) % 30 : (index * 13) % 160
  const picture = { url: '/icon.svg', width: 600, height: 300 + (index % 7) * 100 }
  chat.threads.append({
    ID: randomUUID(),
    from,
    to,
    conversationType: TYPES.C2C,
    ...(index % 12
      ? { type: TYPES.TEXT, payload: { text: `${index} ${words.repeat(4).slice(0, length)}` } }
      : { type: TYPES.IMAGE, payload: { imageInfoArray: [picture] } }),
  })
}
function converse(peer: string, count: number) {
  for (let index = 1; index <= count; index++)
    if (index % 5 < 3) say(peer, reader, index)
    else say(reader, peer, index)
}
converse(codeOf('chenyn'), 100)
converse(writer, 10_000)

const phone = await app.phoneOf('linxm')
await phone.getByRole('button', { name: '赵子轩' }).first().waitFor()
// The compiler marks functions with a helper that the page lacks.
await phone.evaluate('globalThis.__name = marked => marked')

/** The milliseconds from the tap until the newest message stands at the end of the list. */
async function open(name: string) {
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

/** Moves the list up by some pixels in each frame, as a finger does. `strayed`: how far a message left that way. */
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
      const held = rows.find(({ place }) => place.top <= middle && place.bottom >= middle)
      const way = Math.min(pixels, list.scrollTop)
      list.scrollTop -= way
      await new Promise(requestAnimationFrame)
      await new Promise(resolve => setTimeout(resolve))
      found.drawn = Math.max(found.drawn, rows.length)
      if (!held) found.blank++
      else if (held.row.isConnected) {
        const strayed = Math.abs(held.row.getBoundingClientRect().top - held.place.top - way)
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
/** `longestFrame` counts the milliseconds of the page's own work, not what else this machine does. */
async function watched(action: () => Promise<object>) {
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

const times: Record<string, number[]> = { 陈一诺: [], 赵子轩: [] }
for (let run = 0; run < 12; run++)
  for (const name in times) {
    times[name].push(await open(name))
    await phone.goBack()
    await pause(500)
  }
const [short, long] = Object.values(times).map(
  runs => runs.sort((one, other) => one - other)[runs.length / 2],
)
console.log(`Opens 100 messages in ${short.toFixed()} ms, 10,000 in ${long.toFixed()} ms`)

console.log('On a processor four times slower:')
const processor = await phone.context().newCDPSession(phone)
await processor.send('Emulation.setCPUThrottlingRate', { rate: 4 })
await open('赵子轩')
console.log('reading back, older messages come in front:', await watched(() => scroll(20)))
console.log('a fling through 30,000 pixels:', await watched(() => scroll(100)))

await phone.goBack()
await pause(500)
await open('赵子轩')
const burst = await watched(async () => {
  const start = performance.now()
  for (let index = 10_001; index <= 10_100; index++) {
    say(writer, reader, index)
    await pause(5)
  }
  // A cheap question, since it is work on the page, too.
  await phone.waitForFunction(
    () => [...document.querySelectorAll('article')].at(-1)?.textContent?.includes('10100 '),
    undefined,
    { polling: 100 },
  )
  return { shownAfter: Math.round(performance.now() - start) }
})
console.log('100 messages arrive within half a second:', burst)

/** The number that the first message on the page begins with. */
const firstNumber = async () =>
  parseInt(await phone.locator('.page:not(.covered) .bubble').first().innerText())
while (!((await firstNumber()) < 8000)) await scroll(500)
await phone.locator('.page:not(.covered) .bubble').nth(10).dispatchEvent('pointerdown')
for (const event of ['pointerdown', 'click'])
  await phone.getByRole('button', { name: '多选' }).dispatchEvent(event)
// Found beforehand: the search for it is work on the page, too.
const all = (await phone.getByRole('checkbox', { name: '全选' }).elementHandle())!
const chosen = await watched(() =>
  all.evaluate(async button => {
    ;(button as HTMLElement).click()
    await new Promise(resolve => setTimeout(resolve, 500))
    return { all: button.ariaChecked }
  }),
)
console.log('choosing 2,000 messages at once:', chosen)

await app.close()
process.exit()
