import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import './pages'
import { pages } from './app/pageTable'

it('lists all paths: notices and links of earlier years name them, so none ever changes', () => {
  const known = readFileSync('scripts/routes.txt', 'utf8').split('\n')
  const missing = [...pages.keys()].filter(path => !known.includes(path) && !path.startsWith('/dev/'))
  expect(missing, 'Add them to `scripts/routes.txt`').toEqual([])
})
