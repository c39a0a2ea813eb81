import { Hono } from 'hono'
import { z } from 'zod'
import type { Address, NamedPlace } from '../../src/api/records/address'
import { ok, query, Refused } from '../http/responses'
import { regions } from '../dictionaries/regions'
import type { RouteEnv, Services } from '../services'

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

/** Cities whose name has the text. */
function cities(text: string): NamedPlace[] {
  return regions
    .flatMap(province => (province.child ?? []).map(city => ({ province, city })))
    .filter(({ province, city }) => `${province.name}${city.name}`.includes(text))
    .map(({ province, city: { name, lat, lng } }) => ({
      name,
      address: `${province.name}${name}`,
      latitude: lat,
      longitude: lng,
    }))
}

/** The map service gives an empty list for what it does not know. */
const text = z.union([z.string(), z.array(z.unknown()).transform(() => '')]).default('')
/** "116.48,39.99". Some finds have no place of their own: bus lines, for one. */
const location = text.transform(place => {
  const [longitude, latitude] = place.split(',').map(Number)
  return latitude ? { latitude, longitude } : undefined
})
const find = z.object({ name: text, district: text, address: text, location })
type Find = z.output<typeof find>

const placesOf = (finds: Find[], district = ''): NamedPlace[] =>
  finds.flatMap(({ location, name, ...place }) =>
    location ? [{ name, address: `${place.district || district}${place.address || name}`, ...location }] : [],
  )
const mapAnswer = z.object({
  regeocode: z.object({
    formatted_address: text,
    addressComponent: z.object({
      province: text,
      city: text,
      district: text,
      streetNumber: z.object({ street: text, number: text }).partial().default({}),
    }),
    pois: z.array(find).default([]),
  }),
})

export function exactAddress(answer: unknown): Address {
  const { addressComponent, pois } = mapAnswer.parse(answer).regeocode
  const { province, city, district, streetNumber } = addressComponent
  const { street = '', number: streetNum = '' } = streetNumber
  return { province, city, district, street, streetNum, poiName: pois[0]?.name ?? '' }
}

/** The point itself, then what lies around it. */
export function placesNear(answer: unknown, point: Position): NamedPlace[] {
  const { addressComponent, formatted_address: address, pois } = mapAnswer.parse(answer).regeocode
  const { province, city, district } = addressComponent
  return [{ name: '', address, ...point }, ...placesOf(pois, `${province}${city}${district}`)]
}

export const foundPlaces = (answer: unknown) => placesOf(z.object({ tips: z.array(find) }).parse(answer).tips)

const search = position.extend({ text: z.string().trim().min(1).max(100) })

export function routes({ settings }: Services) {
  /** What the map service says, or what is known here when there is none or it fails. */
  async function ask<Answer>(
    path: string,
    { latitude, longitude }: Position,
    more: Record<string, string>,
    read: (answer: unknown) => Answer,
    known: () => Answer,
  ) {
    const { mapKey: key } = settings
    if (!key) return known()
    const query = new URLSearchParams({ key, location: `${longitude},${latitude}`, ...more })
    try {
      const signal = AbortSignal.timeout(5000)
      const answer = await fetch(`https://restapi.amap.com/v3/${path}?${query}`, { signal })
      return read(await answer.json())
    } catch {
      console.error('The map service fails')
      return known()
    }
  }
  const around = <Answer>(point: Position, read: (answer: unknown) => Answer, known: () => Answer) =>
    ask('geocode/regeo', point, { extensions: 'all' }, read, known)

  return new Hono<RouteEnv>()
    .get('/places/address', async c => {
      const place = position.safeParse(c.req.query())
      if (!place.success) throw new Refused('位置不正确')
      return ok(c, await around(place.data, exactAddress, () => roughAddress(place.data)))
    })
    .get('/places/near', async c => {
      const point = query(c, position)
      const known = () => {
        const { province, city, district } = roughAddress(point)
        return [{ name: '', address: `${province}${city}${district}`, ...point }]
      }
      return ok(c, await around(point, answer => placesNear(answer, point), known))
    })
    .get('/places/search', async c => {
      const { text: keywords, ...point } = query(c, search)
      return ok(c, await ask('assistant/inputtips', point, { keywords }, foundPlaces, () => cities(keywords)))
    })
}
