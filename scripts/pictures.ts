/** Creates the screenshots of the README from the sample data: `npm run pictures`. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { openTab, startApp, top } from '../tests/app'

const app = await startApp()
const phone = await app.phoneOf('linxm')
const devTools = await phone.context().newCDPSession(phone)

async function takeScreenshot(name: string) {
  await phone.waitForLoadState('networkidle')
  // Waits for the page transition, and for banners of the sample data to disappear.
  await pause(1000)
  await phone.locator('.banner').waitFor({ state: 'detached' })
  const { data } = await devTools.send('Page.captureScreenshot', { format: 'webp', quality: 80 })
  writeFileSync(join(import.meta.dirname, '../docs', `${name}.webp`), data, 'base64')
}

await top(phone).getByText('客户端小组').click()
await takeScreenshot('chat')
await phone.goBack()
await openTab(phone, '工作台')
await takeScreenshot('workbench')

const records = [
  ['approval', '备份服务器硬盘', '/examine_packages/examine/details'],
  ['customer', '启明医疗', '/custom_packages/details/index'],
  ['meeting', '2.1 版本复盘', '/subPackages/meeting/meetingDetails'],
]
const find = app.services.db.prepare('select id from records where kind = ? and instr(data, ?)')
for (const [kind, words, page] of records) {
  const { id } = find.get(kind, words) as { id: string }
  await phone.goto(new URL(`${page}?id=${id}`, phone.url()).href)
  await takeScreenshot(kind)
}
await app.close()
