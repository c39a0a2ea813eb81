import { expect, it } from 'vitest'
import { inherit } from './leavers'
import { Records } from './records'
import { openCompany } from './testing'

it('gives what is open of a leaver to the next one up, who is told of it once', async () => {
  const { as, services } = await openCompany()
  const { people, db } = services
  const records = new Records<{ title: string; open: boolean }>(db, 'trial', { fields: ['open'] })
  const [zhao, lin, chief] = ['zhaozx', 'linxm', 'chenyn'].map(people.called.bind(people))
  people.accounts.change(zhao.userId, { superiorId: lin.userId })
  people.accounts.change(lin.userId, { superiorId: chief.userId })
  inherit(services, '盘点', records, { open: { where: { open: true } } })

  const keep = (open: boolean) =>
    records.insert({ title: '仓库', open }, { company: zhao.companyId, owner: zhao.userId }).id
  const [open, over] = [keep(true), keep(false)]
  await as('zhaozx').del('/sys/monitor/v1/online/logoutAndDel')
  expect(records.get(open)?.createId).toBe(lin.userId)
  expect(records.ids({ owner: lin.userId })).toEqual([open])
  expect(records.get(over)?.createId).toBe(zhao.userId)
  expect(people.user(zhao.userId)?.nickName).toBe('赵子轩（已离职）')

  const texts = db
    .prepare(`select payload from chat_message where receiver = ? and payload like '%继续处理%'`)
    .all(lin.userCode) as { payload: string }[]
  expect(texts).toHaveLength(1)
  expect(texts[0].payload).toMatch(/赵子轩已离职，其工作由您继续处理：.*盘点1个/)
  await as('linxm').del('/sys/monitor/v1/online/logoutAndDel')
  expect(records.get(open)?.createId).toBe(chief.userId)
})
