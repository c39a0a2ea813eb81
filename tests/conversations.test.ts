import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { back, say, startApp, title, top } from './app'
import { shakyLine } from './shakyLine'

const app = await startApp()
afterAll(app.close)

const group = '客户端小组'
const open = (phone: Page, name: string) => top(phone).getByRole('button', { name }).first().click()
const message = (phone: Page, text: string) => top(phone).getByRole('article').filter({ hasText: text })

async function write(phone: Page, text: string) {
  await say(phone, text)
  await message(phone, text).waitFor()
}

it('two people write to each other and in their group, each page to its own conversation', async () => {
  const line = await shakyLine(Number(new URL(app.url).port))
  const lin = await app.phoneOf('linxm')
  const chen = await app.phoneOf('chenyn', `http://127.0.0.1:${line.port}`)

  await open(lin, '陈一诺')
  await write(lin, '下午的会改到几点？')
  await message(lin, '下午的会改到几点？').getByText('未读').waitFor()
  await open(chen, '林小满')
  await message(lin, '下午的会改到几点？').getByText('已读').waitFor()
  await write(chen, '四点')
  await message(lin, '四点').waitFor()

  await back(lin)
  await open(lin, group)
  await title(lin, group)
  await back(chen)
  await open(chen, group)
  line.out()
  await write(lin, '四点开会')
  await say(chen, '我晚到五分钟')
  await message(chen, '我晚到五分钟').getByLabel('发送中').waitFor()
  line.back()
  await message(chen, '四点开会').waitFor()
  await message(lin, '我晚到五分钟').getByText('陈一诺').waitFor()

  await back(chen)
  await open(chen, '林小满')
  await write(chen, '资料发你了')
  await lin.getByRole('button', { name: '陈一诺 资料发你了' }).click()
  await title(lin, '陈一诺')
  await message(lin, '资料发你了').waitFor()
  await back(lin)
  await title(lin, group)
  await write(lin, '大家会上见')
  await back(chen)
  await open(chen, group)
  await message(chen, '大家会上见').waitFor()

  await lin.reload()
  await title(lin, group)
  await message(lin, '大家会上见').waitFor()
  expect(app.errors).toEqual([])
  line.close()
})
