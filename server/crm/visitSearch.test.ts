import { expect, it } from 'vitest'
import { openCompany } from '../testing'
import { visitsOf } from './visits'

it('finds a visit on each of its days', async () => {
  const monday = new Date('2026-03-02T08:00').getTime()
  const { services } = await openCompany({ now: () => monday })
  const { records } = visitsOf(services)
  const period = { startTime: '2026-03-03 09:00:00', endTime: '2026-03-05 18:00:00' }
  const [id] = records.ids()
  records.change(id, { purpose: '驻场演示', ...period })
  const visitor = services.people.nameOf(records.get(id)!.createId)
  const lin = services.people.byUserName('linxm')
  for (const question of [
    '周二有哪些拜访？',
    '周三有哪些拜访？',
    `${visitor}周二在吗？`,
    `${visitor}周四在吗？`,
  ])
    expect((await services.search.find(question, lin)).map(({ title }) => title)).toContain('驻场演示')
})
