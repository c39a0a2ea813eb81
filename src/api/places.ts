import type { Address, NamedPlace } from './records/address'
import { get, request } from './request'

interface Point {
  latitude: number
  longitude: number
}

export const getAddress = (point: Point, { quiet = false } = {}) =>
  request<Address>({ url: '/places/address', data: point, quiet })
/** The point itself with its address, then places around it. */
export const getPlacesNear = (point: Point) => get<NamedPlace[]>('/places/near', point)
/** Finds places by name or address, preferably near the point. */
export const findPlaces = (query: Point & { text: string }) => get<NamedPlace[]>('/places/search', query)
