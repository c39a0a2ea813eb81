import { readFileSync } from 'node:fs'
import type { CrmRegion } from '../../src/api/records/crm'

const text = readFileSync(new URL('regions.txt', import.meta.url), 'utf8')

function region(srId: number, name: string, place: string): CrmRegion {
  const [lat, lng] = place.split(',').map(Number)
  return { srId, name, lat, lng }
}

/**
 * Provinces with their cities. Each line has a province's number, name and position, then its cities. Cities are
 * numbered in their order, so new ones belong at the end.
 */
export const regions: CrmRegion[] = text
  .trim()
  .split('\n')
  .map(line => {
    const [province, cities] = line.split(':')
    const [id, name, place] = province.split(' ')
    const child = [...cities.matchAll(/(\S+) ([\d.]+,[\d.]+)/g)].map(([, name, place], index) =>
      region(Number(id) * 100 + index + 1, name, place),
    )
    return { ...region(Number(id), name, place), child }
  })
