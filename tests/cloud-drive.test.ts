import { truncateSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { driveOf } from '../server/cloud-files/drive'
import { goBack, openTab, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAMAAAACCAYAAACddGYaAAAAEUlEQVR4nGP8z8Dwn4GBgQEAEQMCAQnoLZIAAAAASUVORK5CYII=',
  'base64',
)

/** Opens a phone at an area of the cloud drive. */
async function openDrive(userName: string, area: string) {
  const phone = await app.phoneOf(userName)
  await openTab(phone, '工作台')
  await top(phone).getByRole('button', { name: '云盘' }).click()
  await top(phone).getByRole('button', { name: area }).click()
  await waitForTitle(phone, area)
  return { phone, ...driveActions(phone) }
}

const driveActions = (phone: Page) => ({
  row: (name: string) => top(phone).locator('.row', { hasText: name }),
  button: (name: string) => top(phone).getByRole('button', { name }),
  tick: (name: string) => top(phone).getByRole('checkbox', { name }).click(),
  async upload(source: string, files: { name: string; mimeType: string; buffer: Buffer }[]) {
    await top(phone).getByRole('button', { name: '新增' }).click()
    const chooser = phone.waitForEvent('filechooser')
    await top(phone).locator('.sources').getByText(source, { exact: true }).click()
    await (await chooser).setFiles(files)
    await top(phone)
      .locator('.row', { hasText: files.at(-1)!.name })
      .waitFor()
  },
})

it('moves files to a department, restores one from the bin, and sends it to a chat', async () => {
  const chen = await openDrive('chenyn', '我的文件')
  await chen.button('新增').click()
  await chen.button('新建文件夹').click()
  await top(chen.phone).getByPlaceholder('请输入内容').fill('展会')
  await chen.button('确定').click()
  await chen.row('展会').getByText('展会').click()
  await chen.button('返回上一级').waitFor()
  const photos = Array.from({ length: 10 }, (_, index) => ({
    name: `现场${index}.png`,
    mimeType: 'image/png',
    buffer: picture,
  }))
  await chen.upload('照片', photos)
  await chen.upload('文件夹', [
    { name: '方案.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') },
  ])
  await expect.poll(() => top(chen.phone).locator('.row').count()).toBe(11)
  await chen.button('返回上一级').click()
  await chen.tick('展会')
  await chen.button('移动').click()
  await chen.button('部门文件').click()
  await chen.button('移动到此').click()
  await waitForTitle(chen.phone, '我的文件')
  await top(chen.phone).getByText('暂无文件').waitFor()

  const zhao = await openDrive('zhaozx', '部门文件')
  await zhao.row('展会').getByText('展会').click()
  await zhao.row('方案.pdf').getByText('方案.pdf').click()
  await waitForTitle(zhao.phone, 'rora')
  await zhao.phone.frameLocator('iframe').getByText('方案.pdf').waitFor()
  await goBack(zhao.phone)
  await zhao.tick('方案.pdf')
  await zhao.button('删除').click()
  await zhao.button('确定删除').click()
  await zhao.row('方案.pdf').waitFor({ state: 'detached' })

  await chen.button('回收站').click()
  await chen.row('方案.pdf').waitFor()
  const once = { times: 1 }
  await chen.phone.route('**/list/list?**', route => setTimeout(() => void route.continue(), 1000), once)
  await chen.row('方案.pdf').getByText('恢复').click()
  await chen.phone.getByText('恢复成功').waitFor()
  // If the list changed later, the next tap could restore the wrong file.
  expect(await chen.row('方案.pdf').count()).toBe(0)
  await goBack(chen.phone)
  await top(chen.phone).getByRole('tab', { name: '部门文件' }).click()
  await chen.row('展会').getByText('展会').click()
  await chen.row('方案.pdf').waitFor()

  const song = await app.phoneOf('songjn')
  await app.openChat(chen.phone, 'songjn')
  await chen.button('更多').click()
  // Blocks taps: a second one could open the drive twice.
  const loading = chen.phone.getByText('加载中', { exact: true })
  await chen.phone.route('**/addDir', route => loading.waitFor().then(() => route.continue()), once)
  await top(chen.phone).getByRole('button', { name: '云盘', exact: true }).click()
  await top(chen.phone).getByRole('tab', { name: '部门文件' }).click()
  await chen.row('展会').waitFor()
  // Folders can't be sent, so there are no checkboxes.
  expect(await top(chen.phone).getByRole('checkbox').count()).toBe(0)
  await chen.row('展会').getByText('展会').click()
  await chen.tick('方案.pdf')
  await chen.button('发送').click()
  await app.openChat(song, 'chenyn')
  await top(song).getByRole('button', { name: '在线编辑' }).click()
  await waitForTitle(song, 'rora')
  await song.frameLocator('iframe').getByText('方案.pdf').waitFor()

  const lin = await openDrive('linxm', '部门文件')
  await top(lin.phone).getByText('暂无文件').waitFor()
  expect(app.errors).toEqual([])
})

it('adds a file of the list “微信文件” to the open folder', async () => {
  const { phone, row, button, upload } = await openDrive('sunrx', '我的文件')
  await upload('文件夹', [{ name: '预算.xlsx', mimeType: '', buffer: Buffer.from('1') }])
  await button('新增').click()
  await button('新建文件夹').click()
  await top(phone).getByPlaceholder('请输入内容').fill('展会')
  await button('确定').click()
  await row('展会').getByText('展会').click()
  await top(phone).getByText('暂无文件').waitFor()
  await button('新增').click()
  await button('微信文件').click()
  await top(phone).getByRole('checkbox', { name: '预算.xlsx' }).click()
  expect(await top(phone).getByRole('checkbox').count()).toBe(1)
  await button('确定').click()
  await row('预算.xlsx').waitFor()
  await button('返回上一级').waitFor()
})

it('stores downloads in the browser, also with more than 127 MB or a Windows encoding', async () => {
  const { phone, button, tick, upload } = await openDrive('liusy', '我的文件')
  await upload('文件夹', [{ name: '图纸.zip', mimeType: '', buffer: Buffer.from('PK') }])
  const buffer = Buffer.from('b5dad2bbd0d0', 'hex')
  await upload('文件夹', [{ name: '旧文.txt', mimeType: '', buffer }])
  const { entries } = driveOf(app.services)
  const { filePath } = entries.find({ where: { fileShowName: '图纸.zip' } })!
  truncateSync(join(app.services.filesFolder, basename(filePath)), 128 * 1024 * 1024)
  await tick('图纸.zip')
  await tick('旧文.txt')
  await button('下载').click()
  await phone.getByText('下载完成，可在传输列表中打开').waitFor()

  await phone.goto(`${app.url}/cloud_packages/cloud/cloud`)
  await top(phone).getByRole('tab', { name: '下载' }).click()
  await top(phone).getByText('128.00MB').waitFor()
  const opened = phone.waitForEvent('popup')
  await top(phone).getByText('旧文.txt').click()
  await (await opened).getByText('第一行').waitFor()
  expect(app.errors).toEqual([])
})
