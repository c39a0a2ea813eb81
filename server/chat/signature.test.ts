import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { readSecret } from './signature'

it.each([
  ['an empty file', ''],
  ['a file full of zeros', '\0'.repeat(64)],
])('creates a key once, also if an earlier start has left %s', (_, left) => {
  const file = join(mkdtempSync(join(tmpdir(), 'secret-')), 'chat.secret')
  writeFileSync(file, left)
  const secret = readSecret(file)
  expect(secret).toHaveLength(64)
  expect(readSecret(file)).toBe(secret)
})
