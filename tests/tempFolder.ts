import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'

// Short: on a Mac, the path of Chromium's socket in this folder would otherwise be too long.
const prefix = 't-'

/** Puts all temporary files of a test run into one folder, which is removed afterwards. */
export function setup() {
  // Both projects call this.
  if (basename(tmpdir()).startsWith(prefix)) return
  const folder = mkdtempSync(join(tmpdir(), prefix))
  process.env.TMPDIR = folder
  return () => rmSync(folder, { recursive: true, force: true })
}
