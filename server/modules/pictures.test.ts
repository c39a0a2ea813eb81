import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { pictures } from '../../src/app/files/pictureTable'
import { appIcons } from '../pictures/designs'
import { openCompany } from '../testing'

const { app } = await openCompany()

it('has a picture for every address that the app uses', async () => {
  const fixed = Object.values(pictures(path => `/${path}`)).flatMap(group => Object.values<string>(group))
  const named = Object.keys(appIcons).map(name => `/oss/icon/app/${name}.png`)
  for (const tab of ['WorkbenchTab', 'MineTab']) {
    const entries = readFileSync(`src/features/home/tabs/${tab}.vue`, 'utf8')
    for (const [, picture] of entries.matchAll(/(?:img|icon): '([^']+)'/g))
      named.push(`/oss/icon/app${picture}`)
  }
  for (const address of [...fixed, ...named, '/oss/icon/avatar_21.png']) {
    const picture = await app.request(address)
    const answer = [picture.status, picture.headers.get('Content-Type')]
    expect(answer, `${address} is drawn by a line in \`appIcons\``).toEqual([200, 'image/svg+xml'])
    expect(await picture.text()).toMatch(/^<svg .*<\/svg>\s*$/s)
  }
  expect((await app.request('/oss/icon/app/constructor.png')).status).toBe(404)
})
