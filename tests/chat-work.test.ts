import type { Page } from 'playwright-core'
import { afterAll, expect, it, vi } from 'vitest'
import { Approvals } from '../server/approvals/approvals'
import { notAllowed } from '../server/chat/refusals'
import { TYPES } from '../src/chat/client/types'
import { goBack, messageField, startApp, top } from './app'

const app = await startApp()
afterAll(app.close)
const { chat, people } = app.services
const codeOf = (userName: string) => people.byUserName(userName).userCode
const idOf = (userName: string) => people.byUserName(userName).userId

/** Taps the work order button below the chat. Cards of meetings have one with the same name. */
const createWorkOrder = (phone: Page) =>
  top(phone).locator('footer').getByRole('button', { name: '工单', exact: true }).click()
const button = (phone: Page, name: string | RegExp) =>
  top(phone).getByRole('button', { name, exact: typeof name === 'string' })
const popup = (phone: Page) => top(phone).locator('.van-popup').filter({ visible: true })
const confirm = (phone: Page) =>
  popup(phone).getByRole('button', { name: '确定', exact: true }).last().click()
const seeText = (phone: Page, text: string) => phone.getByText(text).last().waitFor()

async function chatOf(userName: string, other: string) {
  const phone = await app.phoneOf(userName)
  await app.openChat(phone, other)
  await messageField(phone).waitFor()
  return phone
}

/** Opens the menu of the last message with a long press, and chooses an entry. */
async function chooseAction(phone: Page, entry: string) {
  await top(phone).getByRole('article').last().locator('.bubble').dispatchEvent('pointerdown')
  await phone.locator('menu').getByRole('button', { name: entry, exact: true }).click()
}

async function fillWeek(phone: Page) {
  await popup(phone).getByLabel('周', { exact: true }).fill('1')
  await confirm(phone)
  await seeText(phone, '操作成功')
  await popup(phone).first().waitFor({ state: 'detached' })
}

it('creates work orders from a draft and a voice message, and lists them in the chat for both people', async () => {
  const lin = await chatOf('linxm', 'gaoyh')
  await button(lin, '工单2.0(0)').waitFor()
  await messageField(lin).fill('  \n        ')
  await createWorkOrder(lin)
  await seeText(lin, '输入框内容为空')
  await messageField(lin).fill('周五前核对三月的报销单据')
  await createWorkOrder(lin)
  await popup(lin).getByText('高远航').waitFor()
  await fillWeek(lin)
  expect(await messageField(lin).inputValue()).toBe('')
  await button(lin, '工单2.0(1)').waitFor()

  const data = JSON.stringify({ data: { text: '合同<b>盖章' } })
  await lin.route('**/cozeAgents/voiceToText', route => route.fulfill({ json: { code: 1000, data } }))
  const url = `${app.url}/files/voice.m4a`
  chat.threads.append({
    ID: 'voice',
    from: codeOf('gaoyh'),
    to: codeOf('linxm'),
    conversationType: TYPES.C2C,
    type: TYPES.SOUND,
    payload: { url, remoteAudioUrl: url, uuid: 'voice', size: 900, second: 3 },
  })
  await button(lin, '播放语音，3秒').waitFor()
  await chooseAction(lin, '工单')
  await popup(lin).getByText('合同<b>盖章').waitFor()
  expect(await popup(lin).getByPlaceholder('请输入标题').inputValue()).toBe('合同<b>')
  // The form keeps its changes after a reload.
  await popup(lin).getByPlaceholder('请输入标题').fill('合同盖章')
  await lin.reload()
  await expect.poll(() => popup(lin).getByPlaceholder('请输入标题').inputValue()).toBe('合同盖章')
  await fillWeek(lin)
  await button(lin, '工单2.0(2)').waitFor()

  const gao = await chatOf('gaoyh', 'linxm')
  await button(gao, '工单2.0(2)').click()
  await popup(gao).getByText('合同盖章').waitFor()
  await popup(gao).getByText('合同<b>盖章').waitFor()
  await button(gao, '我发起').click()
  await popup(gao).getByText('暂无数据').waitFor()
  await button(gao, '我负责').click()
  await popup(gao).getByText('周五前核对三月的报销单据').waitFor()
  expect(app.errors).toEqual([])
})

it('keeps a draft that was edited while a work order was saved, and updates the title on its card', async () => {
  const lin = await chatOf('linxm', 'gaoyh')
  let save = () => {}
  const saved = new Promise<void>(resolve => (save = resolve))
  await lin.route('**/workOrder/insertByAddBo', async route => {
    await saved
    await route.continue()
  })
  await messageField(lin).fill('周三前订好一间会议室')
  await createWorkOrder(lin)
  await popup(lin).getByLabel('周', { exact: true }).fill('1')
  await confirm(lin)
  await popup(lin).getByRole('button', { name: '取消' }).first().click()
  await lin.getByRole('button', { name: '离开' }).click()
  await lin.getByRole('dialog', { name: '新增工单' }).waitFor({ state: 'detached' })
  await messageField(lin).fill('周三前订好一间会议室，要大的')
  save()
  await seeText(lin, '操作成功')
  expect(await messageField(lin).inputValue()).toBe('周三前订好一间会议室，要大的')

  const { db, sessions } = app.services
  const { id } = db
    .prepare(
      `select id from records where kind = 'work-order-occurrence' and data like '%周三前订好一间会议室%'`,
    )
    .get() as { id: string }
  chat.notify({
    to: idOf('gaoyh'),
    from: idOf('linxm'),
    description: 'workOrder',
    data: { workOrderDetailId: id },
  })
  const gao = await app.phoneOf('gaoyh')
  const openChat = () =>
    gao
      .getByRole('button', { name: /林小满/ })
      .first()
      .click()
  const card = (title: string) => top(gao).getByRole('article').getByText(title, { exact: true })
  await openChat()
  await card('周三前订好一间会议室').waitFor()
  await fetch(`${app.url}/api/workOrder/modifyToWorkOrder`, {
    method: 'PUT',
    headers: { Authorization: sessions.start(people.byUserName('linxm').userId) },
    body: JSON.stringify({
      workOrderDetailId: id,
      title: '周三前订好长江厅',
      description: '',
      attachment: '',
    }),
  })
  await goBack(gao)
  await openChat()
  await card('周三前订好长江厅').waitFor()
  expect(app.errors).toEqual([])
})

it('assigns a work order to a friend in another company, who reports progress', async () => {
  const lin = await chatOf('linxm', 'tangym')
  await messageField(lin).fill('请寄两台会议平板的样机到上海')
  await createWorkOrder(lin)
  await popup(lin).locator('.van-field').filter({ hasText: '负责人：' }).getByText('请选择').waitFor()
  await popup(lin).getByRole('button', { name: '取消' }).click()
  await popup(lin).waitFor({ state: 'detached' })

  chat.friends.befriend(codeOf('linxm'), [codeOf('tangym')])
  await createWorkOrder(lin)
  await popup(lin).getByText('唐一鸣').waitFor()
  await fillWeek(lin)

  const tang = await chatOf('tangym', 'linxm')
  await button(tang, '工单2.0(1)').click()
  await popup(tang).getByRole('button', { name: '进度' }).click()
  await popup(tang).locator('.van-slider').last().click()
  await confirm(tang)
  await seeText(tang, '更新成功')
  await popup(tang).getByText('50%').first().waitFor()

  await button(lin, '工单2.0(1)').click()
  await popup(lin).getByText('50%').waitFor()
  expect(app.errors).toEqual([])
})

it('pins a file, which another member confirms, and unpins it', async () => {
  const groupID = 'beside-group'
  const memberIDs = [codeOf('chenyn'), codeOf('zhaozx')]
  chat.groups.create(codeOf('linxm'), { groupID, name: '样机小组', type: 'Work', memberIDs })
  const open = async (userName: string) => {
    const phone = await app.phoneOf(userName)
    await phone.getByRole('button', { name: '样机小组' }).click()
    await button(phone, '置顶消息(0)').waitFor()
    return phone
  }
  const [lin, chen] = [await open('linxm'), await open('chenyn')]
  const file = { fileName: '排期.xlsx', filePath: '/files/missing.xlsx', fileType: 'xlsx', fileId: '' }
  chat.threads.append({
    ID: 'pinned',
    from: codeOf('zhaozx'),
    to: groupID,
    conversationType: TYPES.GROUP,
    type: TYPES.CUSTOM,
    payload: { description: 'yunPan', extension: '', data: JSON.stringify(file) },
  })
  await top(lin).getByText('排期.xlsx').waitFor()
  await chooseAction(lin, '置顶')

  await button(chen, '置顶消息(1)').waitFor()
  await button(chen, /^置顶：/).click()
  await popup(chen).getByText('由 林小满 置顶').waitFor()
  await popup(chen).getByRole('button', { name: '确认' }).click()
  await seeText(chen, '确认成功')
  await popup(chen).getByText('暂无数据').waitFor()
  await button(lin, '置顶消息(1)').click()
  await popup(lin).getByRole('button', { name: '取消' }).click()
  await seeText(lin, '取消成功')
  await top(chen).getByText('林小满取消置顶消息').waitFor()
  await button(lin, '置顶消息(0)').waitFor()
  expect(app.errors).toEqual([])
})

it('creates one approval for a visit, also after a failed request', async () => {
  const query = { operation: 1, status: undefined, workflowType: undefined } as const
  const approvals = () => new Approvals(app.services).list(people.byUserName('linxm').userId, query)
  const before = approvals().total
  const lin = await chatOf('linxm', 'liusy')
  const answer = '**/visitingRecord/peersConfirm'
  await lin.route(answer, route => route.abort())
  await button(lin, '确定同行').click()
  await popup(lin).getByText('确认同行吗？').waitFor()
  await confirm(lin)
  await seeText(lin, '网络异常')
  await lin.unroute(answer)

  // After a restart of the app, changing the card fails once.
  await lin.reload()
  vi.spyOn(chat.threads, 'changeData').mockImplementationOnce(() => {
    throw notAllowed('')
  })
  await button(lin, '确定同行').click()
  await confirm(lin)
  await seeText(lin, '操作成功')
  await button(lin, '确定同行').click()
  await confirm(lin)
  await top(lin).getByText('已确认同行！').waitFor()
  expect(await button(lin, '确定同行').count()).toBe(0)
  const { list, total } = approvals()
  expect(total).toBe(before + 1)
  expect(list[0]).toMatchObject({ extendTitle: '外出申请', status: 1 })

  const chatWithZheng = await chatOf('linxm', 'zhengkx')
  await button(chatWithZheng, '婉言相拒').click()
  await popup(chatWithZheng).getByRole('button', { name: '确认' }).click()
  await seeText(chatWithZheng, '请输入原因')
  await popup(chatWithZheng).getByPlaceholder('请输入原因').fill('当天有发布')
  await popup(chatWithZheng).getByRole('button', { name: '确认' }).click()
  await top(chatWithZheng).getByText('婉拒原因：当天有发布').waitFor()
  expect(app.errors).toEqual([])
})
