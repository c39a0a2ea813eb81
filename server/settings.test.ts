import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { openServices } from './services'
import { configurationError, settings } from './settings'
import { verifyPasswordSync } from './sign-in/passwords'

const password = 'its own'

it.each([
  ['listens beyond this machine', { host: '0.0.0.0' }],
  ['stands behind a proxy', { publicUrl: 'https://office.example' }],
])('refuses default passwords and codes when the server %s', (_, change) => {
  expect(configurationError({ ...settings, ...change })).toContain('SAMPLE_PASSWORD')
  expect(configurationError({ ...settings, ...change, password, fixedCode: '1234' })).toContain('FIXED_CODE')
  expect(configurationError({ ...settings, ...change, password, fixedCode: undefined })).toBeUndefined()
  expect(configurationError(settings)).toBeUndefined()
})

it.each([
  ['Asia/Beijing', true],
  ['asia/shanghai', true],
  ['Asia/Shanghai', false],
  [':UTC', false],
  ['UTC0', false],
  [':/etc/localtime', false],
])('refuses the time zone %s if all times would be those of UTC: %s', (timeZone, isRefused) => {
  vi.stubEnv('TZ', timeZone)
  expect(!!configurationError({ ...settings, timeZone })).toBe(isRefused)
  vi.unstubAllEnvs()
})

it('replaces the sample password in an existing database', () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'data-'))
  const start = (changed = {}) => openServices({ settings: { ...settings, dataFolder, ...changed } })
  const fits = ({ people }: ReturnType<typeof start>, typed: string) =>
    verifyPasswordSync(typed, people.persons.find({ where: { phonenumber: '13800000001' } })!.password)
  const first = start()
  expect(fits(first, settings.password)).toBe(true)
  first.db.close()
  const second = start({ password })
  expect([fits(second, settings.password), fits(second, password)]).toEqual([false, true])
  second.db.close()
  rmSync(dataFolder, { recursive: true })
})

it('ignores a setting without a value', async () => {
  for (const name of ['PUBLIC_URL', 'DATA', 'TZ']) vi.stubEnv(name, '')
  vi.resetModules()
  const { settings } = await import('./settings')
  expect(settings).toMatchObject({ publicUrl: undefined, dataFolder: 'data' })
  expect(process.env.TZ).toBeUndefined()
  vi.unstubAllEnvs()
})
