import { expect, it } from 'vitest'
import { imgConf } from './pictures'
import { ossUrl } from '@/platform/settings'

it('gives each picture its own address', () => {
  const addresses = Object.values(imgConf).flatMap(entry =>
    typeof entry === 'string' ? [entry] : Object.values(entry),
  )
  expect(new Set(addresses).size).toBe(215)
  for (const address of addresses) expect(address.slice(ossUrl.length)).toMatch(/^\/\w[^?#]*[^/]\.(png|svg)$/)
  expect(imgConf.assets.qrCode).toMatch(
    /\/oss\/clooud\/2024-09-16\/\d{18}\/%E4%BA%8C%E7%BB%B4%E7%A0%81\.png$/,
  )
})
