import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'libsql'
import { expect, it, vi } from 'vitest'
import { createApp } from '../app'
import { openServices } from '../services'
import { settings } from '../settings'

/** A company as the first server version stored it. */
const firstVersion = `
  create table records (id text primary key, kind text not null, company text not null, owner text not null,
    created integer not null, data text not null);
  create index records_of_company on records (kind, company, owner);
  insert into records values
    ('178999999900000000', 'company', '', '', 1, '{"companyCode":"CG","companyName":"晨光科技"}'),
    ('178999999900000001', 'person', '', '', 1, '{"name":"林小满","phonenumber":"13800000002","avatar":"","password":""}'),
    ('178999999900000002', 'account', '178999999900000000', '', 1,
      '{"personId":"178999999900000001","userName":"linxm","nickName":"林小满","deptId":"","postName":""}'),
    ('178999999900000003', 'text-template', '178999999900000000', '', 1,
      '{"name":"周报","businessType":0,"classify":1,"content":""}'),
    ('178999999900000004', 'key-item', '178999999900000000', '178999999900000002', 1,
      '{"content":"签合同","isTop":0,"label":"","priority":0,"source":4,"sourceInfo":"","accessory":"","status":1}');`

it('runs new migrations of an old database once, and keeps its records', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'data-'))
  const before = new Database(join(dataFolder, 'company.db'))
  before.exec(firstVersion)
  before.close()
  const [shifts, auditors] = [vi.fn(), vi.fn()]
  const modules = [{ migrations: { shifts }, companyMigrations: { auditors } }]

  for (const start of ['the first start', 'the next one']) {
    const services = openServices({ settings: { ...settings, dataFolder } })
    const { app } = await createApp(services)
    services.migrations.run(services, modules)
    const ask = async (path: string) => {
      const headers = { Authorization: services.sessions.start('178999999900000002') }
      return (await (await app.request(`/api${path}`, { headers })).json()).data
    }
    expect(await ask('/marked/key/v1/list')).toMatchObject({ total: 1, list: [{ content: '签合同' }] })
    expect(await ask('/template/v1/pageTemplateConfig')).toMatchObject({ total: 1, list: [{ name: '周报' }] })
    expect(await ask('/workOrder/queryWorkOrderDetailList?showType=4')).toMatchObject({ total: 0 })
    expect(
      [shifts, auditors].map(step => step.mock.calls.length),
      start,
    ).toEqual([1, 1])
    services.db.close()
  }
})

it('lets the server start even if a sample person has left', async () => {
  const services = openServices({ isInMemory: true })
  const { people } = services
  people.leave(people.byUserName('linxm').userId)
  await expect(createApp(services)).resolves.toBeDefined()
})

it('writes nothing when the server starts again, since the disk may be full', async () => {
  const now = new Date('2025-04-01T10:00').getTime()
  const services = openServices({ isInMemory: true, now: () => now })
  const changes = () =>
    (services.db.prepare('select total_changes() as total').get() as { total: number }).total
  await createApp(services)
  await services.jobQueue.settle()
  const before = changes()
  await createApp(services)
  expect(changes()).toBe(before)
})

it('runs company migrations for a new company, and rolls a migration back if it fails', async () => {
  const services = openServices({ isInMemory: true })
  await createApp(services)
  const { companies } = services.people
  const auditors = vi.fn()
  const modules = [{ companyMigrations: { auditors } }]
  services.migrations.run(services, modules)
  const { id } = companies.insert({ companyName: '新公司', companyCode: 'NEW' }, { companyId: '' })
  services.migrations.run(services)
  expect(auditors).toHaveBeenLastCalledWith(services, id)
  expect(auditors).toHaveBeenCalledTimes(companies.count())

  const shifts = vi.fn(() => {
    companies.change(id, { companyName: '改名' })
    if (shifts.mock.calls.length < 2) throw new Error('broken')
  })
  const broken = [{ migrations: { shifts } }]
  expect(() => services.migrations.run(services, broken)).toThrow('broken')
  expect(companies.get(id)?.companyName).toBe('新公司')
  services.migrations.run(services, broken)
  expect(companies.get(id)?.companyName).toBe('改名')
})
