import type { Page } from 'playwright-core'
import { top } from './app'

/** Returns actions on a phone's top page, for tests of the CRM. */
export function crmActions(phone: Page) {
  const page = () => top(phone)
  const popup = () => page().locator('.van-popup').filter({ visible: true })
  const line = (label: string) =>
    page()
      .locator('.van-field')
      .filter({ has: phone.locator('.van-field__label', { hasText: label }) })
  return {
    phone,
    page,
    popup,
    line,
    card: (name: string) => page().locator('article', { hasText: name }),
    openTab: (name: string) => page().getByRole('tab', { name }).click(),
    tap: (name: string) => page().getByRole('button', { name, exact: true }).click(),
    /** Selects options in the picker of a field, one after the other. */
    async choose(label: string, ...options: string[]) {
      await line(label).locator('.field > button').first().click()
      for (const option of options) await popup().getByText(option, { exact: true }).click()
      await popup().first().waitFor({ state: 'detached' })
    },
  }
}
