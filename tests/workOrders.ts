import { noticesTo } from '../server/testing'
import { startApp, top } from './app'

/** Meaning of the notices in the chat, by their type. */
const notices = {
  workOrder_remind: { 1: 'new', 2: 'added', 3: 'due soon', 4: 'overdue' },
  workOrder: { 1: 'cancelled', 2: 'transferred', 3: 'completed', 4: 'scored' },
} as Record<string, Record<number, string>>

/**
 * Starts a server at 9:00 on Monday, March 3, 2025. `advanceClock` affects the server, and phones that are opened
 * later.
 */
export async function openOnMonday() {
  let now = new Date(2025, 2, 3, 9).getTime()
  const app = await startApp({ now: () => now })

  /** Opens a phone at the list of work orders. */
  async function phoneOf(userName: string) {
    const phone = await app.phoneOf(userName)
    await phone.clock.install({ time: now })
    await phone.goto(`${app.url}/work_order_packages/list/newIndex`)
    const page = () => top(phone)
    const card = page().locator('article')
    const popup = page().locator('.van-popup').filter({ visible: true })
    const confirm = () => popup.getByRole('button', { name: '确定' }).click()

    const save = () => page().locator('footer [type="submit"]').click()

    /** Selects people, or deselects them. */
    async function tickPeople(...names: string[]) {
      for (const name of names) {
        await popup.getByPlaceholder('搜索姓名').fill(name)
        await popup.getByText(name).click()
      }
      await confirm()
    }

    return {
      phone,
      page,
      card,
      popup,
      confirm,
      save,
      tickPeople,
      person: (name: string) => card.locator('.person', { hasText: name }).last(),
      tab: (name: string | RegExp) => page().getByRole('tab', { name }),
      /** Fills in the form of a repeating work order, and saves it. */
      async write(title: string, ...principals: string[]) {
        await page().getByRole('button', { name: '请选择' }).first().click()
        await tickPeople(...principals)
        await page().getByPlaceholder('请输入标题').fill(title)
        await page().getByText('重复', { exact: true }).click()
        await page().getByLabel('周', { exact: true }).last().fill('2')
        await save()
        await phone.waitForURL('**/list/newIndex')
      },
      async find(role: string, title: string) {
        await page().getByRole('tab', { name: role }).click()
        await page().getByPlaceholder('请输入标题').fill(title)
        await page().getByPlaceholder('请输入标题').press('Enter')
        await card.filter({ hasText: title }).waitFor()
      },
    }
  }

  /** Returns the notices that a user got about a work order: those from the company first, then those from people. */
  const noticesOf = (userName: string, title: string) =>
    noticesTo(app.services, userName)
      .filter(({ description }) => description in notices)
      .filter(notice => (notice.title ?? notice.detailVo.title) === title)
      .map(({ description, sendType, reminderType }) => notices[description][sendType ?? reminderType])

  const advanceClock = (duration: number) => (now += duration)
  return { app, phoneOf, noticesOf, advanceClock }
}
