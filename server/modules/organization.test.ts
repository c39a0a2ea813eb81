import { expect, it } from 'vitest'
import { createCompany } from '../app'
import { openServices } from '../services'

it('shows the company to its own people only', async () => {
  const { company } = await createCompany(openServices({ memory: true }))
  const ask = async (path: string, token = '', body?: object) =>
    (
      await company.request(`/api${path}`, {
        method: body ? 'POST' : 'GET',
        headers: { Authorization: token },
        body: body && JSON.stringify(body),
      })
    ).json()

  expect(await ask('/todos/v1/organizing')).toMatchObject({ code: 1002 })
  const { data: token } = await ask('/login', '', { username: 'chenyn', password: 'morvanta' })
  const { data: tree } = await ask('/todos/v1/organizing', token)
  expect(tree).toHaveLength(1)
  expect(tree[0]).toMatchObject({ name: '晨光科技', type: 1 })
  expect(JSON.stringify(tree)).toContain('赵子轩')
  expect(JSON.stringify(tree)).not.toContain('唐一鸣')
})
