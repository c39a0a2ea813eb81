import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { TYPES } from '../src/chat/client/types'
import { messageField, sendText, startApp, top } from './app'

const app = await startApp()
afterAll(() => app.close())
const { chat, people } = app.services
const [linxm, chenyn, zhaozx] = ['linxm', 'chenyn', 'zhaozx'].map(name => people.byUserName(name).userCode)

const message = (phone: Page, text: string) =>
  top(phone).getByRole('article').filter({ hasText: text }).last()

/** Opens the menu of a message with a long press, and chooses an entry. */
async function chooseAction(phone: Page, text: string, entry: string) {
  await message(phone, text).locator('.bubble').dispatchEvent('pointerdown')
  await phone.locator('menu').getByRole('button', { name: entry }).click()
}

function sendFile(
  ID: string,
  to: string,
  conversationType: 'C2C' | 'GROUP',
  fileName: string,
  filePath: string,
) {
  const data = { fileName, filePath, fileType: fileName.split('.')[1], fileId: '' }
  chat.threads.append({
    ID,
    from: linxm,
    to,
    conversationType,
    type: TYPES.CUSTOM,
    payload: { description: 'yunPan', extension: '', data: JSON.stringify(data) },
  })
}

it('replies to a photo, and edits a recalled message', async () => {
  const [lin, chen] = [await app.phoneOf('linxm'), await app.phoneOf('chenyn')]
  await app.openChat(lin, 'chenyn')
  await app.openChat(chen, 'linxm')
  await messageField(chen).waitFor()
  sendFile('photo-message', chenyn, TYPES.C2C, '合影.png', '/oss/icon/avatar_21.png')

  const photo = top(chen)
    .getByRole('article')
    .filter({ has: chen.getByLabel('查看图片') })
    .last()
  await photo.locator('.bubble').dispatchEvent('pointerdown')
  await chen.getByRole('button', { name: '回复', exact: true }).click()
  await top(chen).getByText('林小满：').waitFor()
  await sendText(chen, '拍得真好')
  await message(lin, '拍得真好').getByLabel('查看图片').waitFor()
  expect(await top(chen).getByRole('button', { name: '取消回复' }).count()).toBe(0)

  await sendText(lin, '三点开会')
  await message(chen, '三点开会').waitFor()
  await chooseAction(chen, '三点开会', '撤回')
  await chen.getByText('仅本人能操作').waitFor()
  await chooseAction(chen, '三点开会', '回复')
  const quote = top(chen).getByRole('button', { name: '取消回复' })
  await quote.waitFor()
  await chooseAction(lin, '三点开会', '撤回')
  await top(chen).getByText('对方撤回了一条消息').waitFor()
  await quote.waitFor({ state: 'detached' })
  await top(lin).getByRole('button', { name: '重新编辑' }).click()
  await expect.poll(() => messageField(lin).inputValue()).toBe('三点开会')
  await sendText(lin, '四点开会')
  await message(chen, '四点开会').waitFor()
  expect(await message(chen, '三点开会').count()).toBe(0)
  expect(app.errors).toEqual([])
})

it('mentions members of a group, and pins messages for all of them', async () => {
  const groupID = 'actions-group'
  chat.groups.create(linxm, { groupID, name: '发布小组', type: 'Work', memberIDs: [chenyn, zhaozx] })
  const open = async (name: string) => {
    const phone = await app.phoneOf(name)
    await phone.getByRole('button', { name: '发布小组' }).click()
    await messageField(phone).waitFor()
    return phone
  }
  const [lin, zhao, chen] = [await open('linxm'), await open('zhaozx'), await app.phoneOf('chenyn')]

  await messageField(lin).pressSequentially('请@')
  await lin.getByRole('button', { name: '陈一诺' }).last().click()
  await expect.poll(() => messageField(lin).inputValue()).toBe('请@陈一诺 ')
  await messageField(lin).press('Backspace')
  await expect.poll(() => messageField(lin).inputValue()).toBe('请')
  await messageField(lin).pressSequentially('@')
  await lin.getByRole('button', { name: '陈一诺' }).last().click()
  await messageField(lin).pressSequentially('看一下')
  await top(lin).getByRole('button', { name: '发送', exact: true }).click()
  await chen.getByRole('button', { name: '发布小组' }).getByText('[有人@我]').waitFor()
  expect(await lin.getByText('[有人@我]').count()).toBe(0)

  sendFile('file-message', groupID, TYPES.GROUP, '排期.xlsx', '/files/missing.xlsx')
  await message(zhao, '排期.xlsx').waitFor()
  await chooseAction(zhao, '排期.xlsx', '置顶')
  await message(lin, '赵子轩置顶了消息').waitFor()
  await expect.poll(() => [...chat.pins.unread(people.byUserName('chenyn'), groupID)]).toHaveLength(1)
  await chooseAction(lin, '排期.xlsx', '置顶')
  await lin.getByText('该消息已经置顶').waitFor()

  // Messages from the group's owner to everybody are pinned automatically.
  await messageField(lin).pressSequentially('@')
  await lin.getByRole('button', { name: '所有人' }).click()
  await messageField(lin).pressSequentially('今晚发布')
  await top(lin).getByRole('button', { name: '发送', exact: true }).click()
  await message(zhao, '林小满置顶了消息').waitFor()
  await chen.getByRole('button', { name: '发布小组' }).getByText('[@所有人]').waitFor()
  await chooseAction(lin, '今晚发布', '撤回')
  await expect.poll(() => [...chat.pins.unread(people.byUserName('chenyn'), groupID)]).toHaveLength(1)
  expect(app.errors).toEqual([])
})
