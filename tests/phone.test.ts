import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { driveOf } from '../server/cloud-files/drive'
import { toPlace } from '../server/cloud-files/places'
import { articlesOf } from '../server/knowledge/articles'
import { drag, messageField, sendText, startApp, waitForTitle, top } from './app'
import { waitForPluginCall, runInShell, emitPluginEvent } from './androidShell'

const app = await startApp()
afterAll(app.close)

/** Simulates that another app comes to the front. */
const hide = (phone: Page) =>
  phone.evaluate(() => {
    Object.defineProperty(document, 'visibilityState', { value: 'hidden', configurable: true })
    document.dispatchEvent(new Event('visibilitychange'))
  })

it('shows a notification for a message in the background, which opens the chat, and supports the back button', async () => {
  const phone = await app.phoneOf('linxm')
  await runInShell(phone)
  await phone.reload()
  await top(phone).getByRole('tab', { name: '我', exact: true }).waitFor()
  await waitForPluginCall(phone, 'LocalNotifications', 'requestPermissions')
  await hide(phone)

  const sender = await app.phoneOf('chenyn')
  await app.openChat(sender, 'linxm')
  await sendText(sender, '打包好了')
  const { notifications } = (await waitForPluginCall(phone, 'LocalNotifications', 'schedule')) as {
    notifications: { title: string; body: string; extra: string }[]
  }
  const [notice] = notifications
  expect(notice).toMatchObject({ title: '陈一诺', body: '打包好了' })

  await emitPluginEvent(phone, 'LocalNotifications', 'localNotificationActionPerformed', {
    notification: notice,
  })
  await waitForTitle(phone, '陈一诺')
  await messageField(phone).waitFor()

  await emitPluginEvent(phone, 'App', 'backButton', {})
  await phone.waitForURL('**/pages/tabbar/tabbar')
  await emitPluginEvent(phone, 'App', 'backButton', {})
  await waitForPluginCall(phone, 'App', 'minimizeApp')

  const statusBarStyle = async () => (await waitForPluginCall(phone, 'SystemBars', 'setStyle')).style
  await phone.goto(`${app.url}/subPackages/socialCircle/index`)
  await expect.poll(statusBarStyle).toBe('DARK')
  await top(phone).getByRole('button', { name: '返回' }).click()
  await expect.poll(statusBarStyle).toBe('LIGHT')

  // Older browsers leave the colour of the status bar to the system.
  await phone.addInitScript(() => Object.defineProperty(navigator, 'userAgent', { value: 'Chrome/139.0' }))
  await phone.goto(`${app.url}/subPackages/socialCircle/index`)
  await top(phone).getByText('商友圈').waitFor()
  expect(await waitForPluginCall(phone, 'SystemBars', 'setStyle')).toEqual({ style: 'DEFAULT' })
  expect(app.errors).toEqual([])
})

it('enlarges a picture of an article, and saves it after a long press', async () => {
  const { records } = articlesOf(app.services)
  const { id } = records.find({ where: { title: '消息接口的压测报告' } })!
  records.change(id, { content: '<p><img src="/icon.svg"></p>' })
  const phone = await app.phoneOf('linxm')
  await runInShell(phone)
  await phone.goto(`${app.url}/knowledge_packages/knowledge/details?id=${id}`)
  await top(phone).locator('.rich-text img').tap()
  await phone.locator('.van-image-preview img').click({ trial: true })
  const finger = await drag(phone, 187, 406)
  await phone.waitForTimeout(600)
  await finger.lift()
  await phone.getByText('保存图片').tap()
  expect(await waitForPluginCall(phone, 'Media', 'savePhoto')).toMatchObject({ path: `${app.url}/icon.svg` })
  expect(app.errors).toEqual([])
})

it('opens a document of the cloud drive in the viewer of the phone, since its web page could not download it', async () => {
  const user = app.services.people.byUserName('linxm')
  const file = { fileShowName: '报价.docx', fileType: 'docx', filePath: '/files/a.docx', fileSize: 5 }
  driveOf(app.services).addFile(file, toPlace({ listType: 1, areaOwnerId: user.userId }), user)
  const phone = await app.phoneOf('linxm')
  await runInShell(phone)
  await phone.goto(`${app.url}/cloud_packages/cloud/folder-details?type=1`)
  await top(phone).getByText('报价.docx').tap()
  await waitForPluginCall(phone, 'FileViewer', 'openDocumentFromLocalPath')
  expect(app.errors).toEqual([])
})

it('restores a form and its editor after the system has stopped the app in the background', async () => {
  const first = await app.phoneOf('linxm')
  async function open(phone: Page) {
    await runInShell(phone)
    await phone.goto(`${app.url}/work_order_packages/add/index`)
    const heading = top(phone).getByPlaceholder('请输入标题')
    await heading.waitFor()
    return { heading, text: top(phone).getByLabel('正文'), write: top(phone).getByText('请填写内容').first() }
  }
  const { heading, text, write } = await open(first)
  await heading.fill('消防演练')
  await write.click()
  await text.fill('集合地点在东门')
  await hide(first)
  // Phones may also end only the page, and load it again.
  await first.reload()
  await text.getByText('集合地点在东门').waitFor()
  await text.fill('集合地点在南门')
  await hide(first)
  await first.close()

  const again = await open(await first.context().newPage())
  expect(await again.heading.inputValue()).toBe('消防演练')
  await again.write.click()
  await again.text.getByText('集合地点在南门').waitFor()
  expect(app.errors).toEqual([])
})
