import type { Address, NamedPlace } from './records/address'
import { get } from './request'

interface Point {
  latitude: number
  longitude: number
}

export const getAddress = (point: Point) => get<Address>('/places/address', point)
/** The point itself with its address, then what lies around it. */
export const getPlacesNear = (point: Point) => get<NamedPlace[]>('/places/near', point)
/** Places whose name or address has the text, those near the point first. */
export const findPlaces = (query: Point & { text: string }) => get<NamedPlace[]>('/places/search', query)
