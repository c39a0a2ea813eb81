import { expect, it } from 'vitest'
import { openCompany } from './testing'

const { company, as } = await openCompany()
const { token } = as('chenyn')

it.each([
  ['half a body', '/comment/v1/reply', '{"content":', '参数格式错误'],
  ['a field of the wrong kind', '/comment/v1/reply', '{"businessId":"1","content":[]}', '参数错误：content'],
  ['a list for a form', '/comment/v1/reply', '[]', '参数错误：内容'],
  ['more than anyone writes', '/comment/v1/reply', `"${'x'.repeat(5_000_000)}"`, '内容过大'],
  ['a broken address', '/comment/v1/remove/%E0%A4%A', '{}', '接口不存在'],
])('refuses %s', async (_, path, body, msg) => {
  const response = await company.request(`/api${path}`, {
    method: 'POST',
    headers: { Authorization: token },
    body,
  })
  expect(await response.json()).toEqual({ code: 1001, msg })
})
