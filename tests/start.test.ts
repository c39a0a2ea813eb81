import { afterAll, beforeAll, expect, it } from 'vitest'
import { startApp, top } from './app'

let app: Awaited<ReturnType<typeof startApp>>
beforeAll(async () => {
  app = await startApp()
})
afterAll(() => app.close())

it('asks for a sign-in, and remembers it', async () => {
  const phone = await app.phoneOf('chenyn')
  await phone.reload()
  await top(phone).getByText('陈一诺').waitFor()
  expect(app.errors).toEqual([])
})
