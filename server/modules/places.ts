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

const maxCityDistance = 200
const kilometresPerDegree = 111

/** Returns the nearest city within 200 km, with the coordinates as the name of the place. */
function roughAddress({ latitude, longitude }: Position): Address {
  const distanceTo = ({ lat, lng }: { lat: number; lng: number }) =>
    kilometresPerDegree * Math.hypot(lat - latitude, (lng - longitude) * Math.cos((latitude * Math.PI) / 180))
  const [nearest] = regions
    .flatMap(province => (province.child ?? []).map(city => ({ province, city, distance: distanceTo(city) })))
    .sort((one, other) => one.distance - other.distance)
  const isNear = nearest.distance < maxCityDistance
  // Cities with the rank of a province, such as 北京市, contain districts.
  const isDistrict = nearest.province.name.endsWith('市')
  return {
    province: isNear ? nearest.province.name : '',
    city: isNear && !isDistrict ? nearest.city.name : '',
    district: isNear && isDistrict ? nearest.city.name : '',
    street: '',
    streetNum: '',
    poiName: `${latitude.toFixed(5)},${longitude.toFixed(5)}`,
  }
}

function findCities(text: string): NamedPlace[] {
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

/** The map service sends an empty list instead of an empty text. */
const text = z.union([z.string(), z.array(z.unknown()).transform(() => '')]).default('')
/** Text such as "116.48,39.99". Some results have no position, such as bus lines. */
const location = text.transform(place => {
  const [longitude, latitude] = place.split(',').map(Number)
  return latitude ? { latitude, longitude } : undefined
})
const foundPlace = z.object({ name: text, district: text, address: text, location })
type FoundPlace = z.output<typeof foundPlace>

const placesOf = (places: FoundPlace[], district = ''): NamedPlace[] =>
  places.flatMap(({ location, name, ...place }) =>
    location ? [{ name, address: `${place.district || district}${place.address || name}`, ...location }] : [],
  )
const mapResponse = z.object({
  regeocode: z.object({
    formatted_address: text,
    addressComponent: z.object({
      province: text,
      city: text,
      district: text,
      streetNumber: z.object({ street: text, number: text }).partial().default({}),
    }),
    pois: z.array(foundPlace).default([]),
  }),
})

export function parseAddress(answer: unknown): Address {
  const { addressComponent, pois } = mapResponse.parse(answer).regeocode
  const { province, city, district, streetNumber } = addressComponent
  const { street = '', number: streetNum = '' } = streetNumber
  return { province, city, district, street, streetNum, poiName: pois[0]?.name ?? '' }
}

/** Returns the point itself, then places around it. */
export function parseNearbyPlaces(answer: unknown, point: Position): NamedPlace[] {
  const { addressComponent, formatted_address: address, pois } = mapResponse.parse(answer).regeocode
  const { province, city, district } = addressComponent
  return [{ name: '', address, ...point }, ...placesOf(pois, `${province}${city}${district}`)]
}

export const parseFoundPlaces = (answer: unknown) =>
  placesOf(z.object({ tips: z.array(foundPlace) }).parse(answer).tips)

const search = position.extend({ text: z.string().trim().min(1).max(100) })

export function routes({ settings }: Services) {
  /** Asks the map service. Returns `fallback()` if there is none or it fails. */
  async function askMapService<Answer>(
    path: string,
    { latitude, longitude }: Position,
    more: Record<string, string>,
    read: (answer: unknown) => Answer,
    fallback: () => Answer,
  ) {
    const { mapKey: key } = settings
    if (!key) return fallback()
    const query = new URLSearchParams({ key, location: `${longitude},${latitude}`, ...more })
    try {
      const signal = AbortSignal.timeout(5000)
      const answer = await fetch(`https://restapi.amap.com/v3/${path}?${query}`, { signal })
      return read(await answer.json())
    } catch {
      console.error('The map service fails')
      return fallback()
    }
  }
  const reverseGeocode = <Answer>(
    point: Position,
    read: (answer: unknown) => Answer,
    fallback: () => Answer,
  ) => askMapService('geocode/regeo', point, { extensions: 'all' }, read, fallback)

  return new Hono<RouteEnv>()
    .get('/places/address', async c => {
      const place = position.safeParse(c.req.query())
      if (!place.success) throw new Refused('位置不正确')
      return ok(c, await reverseGeocode(place.data, parseAddress, () => roughAddress(place.data)))
    })
    .get('/places/near', async c => {
      const point = query(c, position)
      const fallback = () => {
        const { province, city, district } = roughAddress(point)
        return [{ name: '', address: `${province}${city}${district}`, ...point }]
      }
      return ok(c, await reverseGeocode(point, answer => parseNearbyPlaces(answer, point), fallback))
    })
    .get('/places/search', async c => {
      const { text: keywords, ...point } = query(c, search)
      return ok(
        c,
        await askMapService('assistant/inputtips', point, { keywords }, parseFoundPlaces, () =>
          findCities(keywords),
        ),
      )
    })
}
