import { afterAll, beforeAll, expect, it } from 'vitest'
import { startApp, top } from './app'

let app: Awaited<ReturnType<typeof startApp>>
beforeAll(async () => {
  app = await startApp()
})
afterAll(() => app.close())

it('makes a group of four that everyone in it finds', async () => {
  const lin = await app.phoneOf('linxm')
  await lin.goto(`${app.url}/tui_group_packages/group/new-create-group`)
  await top(lin).getByRole('button', { name: '确定' }).click()
  await lin.getByText('请选择群成员').waitFor()
  for (const name of ['陈一诺', '赵子轩', '马文静'])
    await top(lin).getByRole('button', { name, pressed: false }).click()
  await top(lin).getByRole('button', { name: '确定（3人）' }).click()
  await top(lin).getByPlaceholder('请输入群名称').fill('年会筹备')
  await top(lin).getByRole('button', { name: '确定', exact: true }).click()
  await lin.waitForURL('**/pages/tabbar/tabbar')

  const ma = await app.phoneOf('mawj')
  await ma.goto(`${app.url}/tui_packages/CheckConversation/CheckConversation?type=chat`)
  await top(ma).getByRole('button', { name: /^群聊/ }).click()
  await top(ma).getByText('年会筹备').waitFor()

  const gao = await app.phoneOf('gaoyh')
  await gao.goto(`${app.url}/tui_packages/CheckConversation/CheckConversation?type=chat`)
  await top(gao).getByRole('button', { name: /^群聊/ }).click()
  await top(gao).getByText('晨光科技全员').waitFor()
  expect(await top(gao).getByText('年会筹备').count()).toBe(0)
  expect(app.errors).toEqual([])
})
