import { afterAll, expect, it } from 'vitest'
import { startApp, top } from './app'
import { addStaff, newStaffCount } from './largeCompany'

const app = await startApp()
afterAll(app.close)

it('creates a group of four people, which only they can find', async () => {
  const lin = await app.phoneOf('linxm')
  await lin.goto(`${app.url}/tui_group_packages/group/new-create-group`)
  await top(lin).getByRole('button', { name: '确定' }).click()
  await lin.getByText('请选择群成员').waitFor()
  for (const name of ['陈一诺', '赵子轩', '马文静'])
    await top(lin).getByRole('button', { name, pressed: false }).click()
  await top(lin).getByRole('button', { name: '确定（3人）' }).click()
  await lin.getByPlaceholder('请输入群名称').fill('年会筹备')
  await lin.getByRole('button', { name: '确认', exact: true }).click()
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

it('selects people among thousands of colleagues, by department and by name', async () => {
  addStaff(app.services)
  const lin = await app.phoneOf('linxm')
  await lin.goto(`${app.url}/common_packages/Organization-user/index`)
  const person = (name: string, pressed: boolean) => top(lin).getByRole('button', { name, pressed })
  const search = top(lin).getByPlaceholder('搜索')
  await top(lin)
    .getByRole('button', { name: `市场部 (${newStaffCount + 3})` })
    .click()
  await person('刘思远', false).click()
  expect(await top(lin).getByText('新同事').count()).toBeLessThan(60)

  await search.fill('新同事1999')
  await person('新同事1999', false).click()
  await search.fill('思远')
  await person('刘思远', true).waitFor()
  await search.fill('')
  await top(lin).getByRole('button', { name: '已选择: 2人' }).click()
  await top(lin).getByRole('button', { name: '移除刘思远' }).click()
  await top(lin).getByRole('heading', { name: '已选择: 1人' }).waitFor()
  await lin.mouse.click(180, 60)
  await person('刘思远', false).waitFor()
  expect(app.errors).toEqual([])
})

it('does not scroll the page when a picker opens', async () => {
  const lin = await app.phoneOf('linxm')
  await lin.goto(`${app.url}/subPackages/university/expert/index`)
  const industry = top(lin).getByRole('button', { name: '软件和信息技术服务' })
  await industry.waitFor()
  await lin.evaluate(() => {
    const note = ({ target }: Event) => target === document.body && document.body.classList.add('moved')
    document.addEventListener('scroll', note, true)
  })
  await industry.click()
  await lin.getByRole('radio', { name: '软件和信息技术服务' }).click()
  expect(await lin.locator('body.moved').count()).toBe(0)
})
