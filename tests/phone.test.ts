import { afterAll, expect, it } from 'vitest'
import { messageField, say, startApp, title, top } from './app'
import { asked, runInShell, tell } from './phoneShell'

const app = await startApp()
afterAll(app.close)

it('raises a notice of a message in the background; a tap opens the chat, and the back button leaves it', async () => {
  const phone = await app.phoneOf('linxm')
  await runInShell(phone)
  await phone.reload()
  await top(phone).getByRole('tab', { name: '我', exact: true }).waitFor()
  await asked(phone, 'LocalNotifications', 'requestPermissions')
  await phone.evaluate(() => {
    Object.defineProperty(document, 'visibilityState', { value: 'hidden', configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  })

  const sender = await app.phoneOf('chenyn')
  await app.openChat(sender, 'linxm')
  await say(sender, '打包好了')
  const { notifications } = (await asked(phone, 'LocalNotifications', 'schedule')) as {
    notifications: { title: string; body: string; extra: string }[]
  }
  const [notice] = notifications
  expect(notice).toMatchObject({ title: '陈一诺', body: '打包好了' })

  await tell(phone, 'LocalNotifications', 'localNotificationActionPerformed', { notification: notice })
  await title(phone, '陈一诺')
  await messageField(phone).waitFor()

  await tell(phone, 'App', 'backButton', {})
  await phone.waitForURL('**/pages/tabbar/tabbar')
  await tell(phone, 'App', 'backButton', {})
  await asked(phone, 'App', 'minimizeApp')

  const clock = async () => (await asked(phone, 'SystemBars', 'setStyle')).style
  await phone.goto(`${app.url}/subPackages/socialCircle/index`)
  await expect.poll(clock).toBe('DARK')
  await top(phone).getByRole('button', { name: '返回' }).click()
  await expect.poll(clock).toBe('LIGHT')

  // There the clock lies on the system's own background.
  await phone.addInitScript(() => Object.defineProperty(navigator, 'userAgent', { value: 'Chrome/139.0' }))
  await phone.goto(`${app.url}/subPackages/socialCircle/index`)
  await top(phone).getByText('商友圈').waitFor()
  expect(await asked(phone, 'SystemBars', 'setStyle')).toEqual({ style: 'DEFAULT' })
  expect(app.errors).toEqual([])
})
