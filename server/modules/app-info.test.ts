import { expect, it } from 'vitest'
import { settings } from '../settings'
import { openCompany } from '../testing'

const newestApp = { version: '2.10.0', fileUrl: 'https://files.example/app.apk', content: '全新的首页' }

it.each([
  ['android', '2.2.0', true],
  ['ios', '2.9.9', true],
  ['android', '2.10.0', false],
  ['android', '3.0', false],
  ['web', '2.2.0', false],
])('offers an update on %s with version %s: %s', async (os, version, offered) => {
  const { as } = await openCompany({ settings: { ...settings, newestApp } })
  const { code, data } = await as('chenyn').get(
    `/app/version/v1/checkUpdateVersion?os=${os}&version=${version}`,
  )
  expect([code, data]).toEqual([1000, offered ? newestApp : null])
})

it('returns dictionaries and regions', async () => {
  const { as } = await openCompany()
  const user = as('chenyn')
  const { rows, total } = await user.get('/system/dict/data/list?dictType=industry&pageNum=1&pageSize=100')
  expect(rows).toHaveLength(total)
  expect(rows[0]).toMatchObject({ dictLabel: '软件和信息技术服务', dictValue: '1' })
  const { data: regions } = await user.get('/system/dict/data/getAllRegion')
  expect(regions).toHaveLength(34)
  const guangdong = regions.find(({ name }: { name: string }) => name === '广东省')
  expect(guangdong.child[2]).toEqual({ srId: 4403, name: '深圳市', lat: 22.54, lng: 114.06 })
  expect((await user.get('/system/dict/data/infoList?dictType=nothing')).data).toEqual([])
})
