import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { readSecret } from './signature'

it('creates a key once, also if an earlier start has left an empty file', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'secret-')), 'chat.secret')
  writeFileSync(file, '')
  const secret = readSecret(file)
  expect(secret).toHaveLength(64)
  expect(readSecret(file)).toBe(secret)
})
