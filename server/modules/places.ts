import { Hono } from 'hono'
import { z } from 'zod'
import type { Address } from '../../src/api/records/address'
import { ok, Refused } from '../answers'
import { regions } from '../dictionaries/regions'
import type { CompanyEnv, Services } from '../services'

const position = z.object({
  latitude: z.coerce.number().min(-90).max(90),
  longitude: z.coerce.number().min(-180).max(180),
})
type Position = z.infer<typeof position>

const farAway = 200
const kilometresPerDegree = 111

/** The nearest city of the dictionary, and the position itself in place of a street. */
function roughAddress({ latitude, longitude }: Position): Address {
  const away = ({ lat, lng }: { lat: number; lng: number }) =>
    kilometresPerDegree * Math.hypot(lat - latitude, (lng - longitude) * Math.cos((latitude * Math.PI) / 180))
  const [nearest] = regions
    .flatMap(province => (province.child ?? []).map(city => ({ province, city, distance: away(city) })))
    .sort((one, other) => one.distance - other.distance)
  const known = nearest.distance < farAway
  // The children of a city with the rank of a province are its districts.
  const isDistrict = nearest.province.name.endsWith('市')
  return {
    province: known ? nearest.province.name : '',
    city: known && !isDistrict ? nearest.city.name : '',
    district: known && isDistrict ? nearest.city.name : '',
    street: '',
    streetNum: '',
    poiName: `${latitude.toFixed(5)},${longitude.toFixed(5)}`,
  }
}

/** The map service gives an empty list for what it does not know. */
const text = z.union([z.string(), z.array(z.unknown()).transform(() => '')]).default('')
const mapAnswer = z.object({
  regeocode: z.object({
    addressComponent: z.object({
      province: text,
      city: text,
      district: text,
      streetNumber: z.object({ street: text, number: text }).partial().default({}),
    }),
    pois: z.array(z.object({ name: text })).default([]),
  }),
})

export function exactAddress(answer: unknown): Address {
  const { addressComponent, pois } = mapAnswer.parse(answer).regeocode
  const { province, city, district, streetNumber } = addressComponent
  const { street = '', number: streetNum = '' } = streetNumber
  return { province, city, district, street, streetNum, poiName: pois[0]?.name ?? '' }
}

async function askMap({ latitude, longitude }: Position, key: string) {
  const query = new URLSearchParams({ key, location: `${longitude},${latitude}`, extensions: 'all' })
  const answer = await fetch(`https://restapi.amap.com/v3/geocode/regeo?${query}`, {
    signal: AbortSignal.timeout(5000),
  })
  return exactAddress(await answer.json())
}

export function routes({ settings }: Services) {
  return new Hono<CompanyEnv>().get('/places/address', async c => {
    const place = position.safeParse(c.req.query())
    if (!place.success) throw new Refused('位置不正确')
    const { mapKey } = settings
    const exact =
      mapKey && (await askMap(place.data, mapKey).catch(() => console.error('The map service fails')))
    return ok(c, exact || roughAddress(place.data))
  })
}
