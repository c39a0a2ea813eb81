import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Stores a text file, and returns it as the JSON list of files that records contain. */
export function writeSampleFile(folder: string, title: string, text: string) {
  const stored = `${randomBytes(16).toString('hex')}.txt`
  writeFileSync(join(folder, stored), `\uFEFF${title}\n${text}\n`)
  return JSON.stringify([{ uid: 1, name: `${title}.txt`, url: `/files/${stored}`, type: 'txt' }])
}
