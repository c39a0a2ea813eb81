import { expect, it, vi } from 'vitest'
import { mistakeIn, settings } from './settings'

const password = 'its own'

it.each([
  ['listens beyond this machine', { host: '0.0.0.0' }],
  ['stands behind a proxy', { publicUrl: 'https://office.example' }],
])('refuses the passwords and codes that everybody knows when it %s', (_, way) => {
  expect(mistakeIn({ ...settings, ...way })).toContain('SAMPLE_PASSWORD')
  expect(mistakeIn({ ...settings, ...way, password, fixedCode: '1234' })).toContain('FIXED_CODE')
  expect(mistakeIn({ ...settings, ...way, password, fixedCode: undefined })).toBeUndefined()
  expect(mistakeIn(settings)).toBeUndefined()
})

it('takes a setting without a value for none', async () => {
  for (const name of ['PUBLIC_URL', 'DATA', 'TZ']) vi.stubEnv(name, '')
  vi.resetModules()
  const { settings } = await import('./settings')
  expect(settings).toMatchObject({ publicUrl: undefined, data: 'data' })
  expect(process.env.TZ).toBeUndefined()
  vi.unstubAllEnvs()
})
