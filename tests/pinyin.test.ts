import { afterAll, expect, it } from 'vitest'
import { startApp, top } from './app'

const app = await startApp()
afterAll(app.close)

it('waits for the end of a pinyin composition before saving, and keeps unfinished words', async () => {
  const phone = await app.phoneOf('linxm')
  const keyboard = await phone.context().newCDPSession(phone)
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  const button = (name: string) => top(phone).getByRole('button', { name, exact: true })
  const open = (path: string) => phone.goto(new URL(path, phone.url()).href)

  await open('/cloud_packages/cloud/folder-details?type=1')
  await button('新增').tap()
  await top(phone).getByText('新建文件夹').tap()
  const name = top(phone).getByPlaceholder('请输入内容')
  await name.tap()
  await keyboard.send('Input.insertText', { text: '项目' })
  await compose('ppt')
  // This Enter only ends the composition.
  await keyboard.send('Input.dispatchKeyEvent', {
    type: 'rawKeyDown',
    key: 'Enter',
    windowsVirtualKeyCode: 229,
  })
  // Clicks without a touch: on iPhones, the focus stays in the field when a button is tapped.
  await button('确定').dispatchEvent('click')
  await top(phone).getByText('项目ppt', { exact: true }).waitFor()

  await open('/subPackages/report/index')
  await top(phone).locator('article').first().tap()
  await top(phone).getByRole('textbox', { name: '评论' }).tap()
  await compose('OK')
  await button('发送').tap()
  await top(phone).getByText('OK', { exact: true }).waitFor()

  await open('/tui_group_packages/group/new-create-group')
  await top(phone).getByPlaceholder('输入好友名称').tap()
  await compose('zzz')
  // If the results changed under the finger, the tap would select somebody else.
  await top(phone).getByText('周明远').tap()
  await button('确定（1人）').waitFor()
  await top(phone).getByText('高远航').dispatchEvent('click')
  await button('确定（2人）').waitFor()
  expect(app.errors).toEqual([])
})
