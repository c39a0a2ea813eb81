import type { PunchSetting } from '@/api/records/attendance'

export interface Coordinates {
  latitude: number
  longitude: number
}

const radians = (degrees: number) => (degrees * Math.PI) / 180
const square = (value: number) => value * value

/** Distance in metres on the earth's ellipsoid (Andoyer's formula). */
export function distanceBetween(one: Coordinates, other: Coordinates) {
  const [equator, flattening] = [6378137, 1 / 298.257]
  const middle = radians((one.latitude + other.latitude) / 2)
  const apart = radians((one.latitude - other.latitude) / 2)
  const turn = radians((one.longitude - other.longitude) / 2)
  const [sinF, cosF, sinG, cosG] = [Math.sin(middle), Math.cos(middle), Math.sin(apart), Math.cos(apart)].map(
    square,
  )
  const [sinL, cosL] = [Math.sin(turn), Math.cos(turn)].map(square)
  const s = sinG * cosL + cosF * sinL
  const c = cosG * cosL + sinF * sinL
  if (!s) return 0
  const angle = Math.atan(Math.sqrt(s / c))
  const r = Math.sqrt(s * c) / angle
  const [h1, h2] = [(3 * r - 1) / (2 * c), (3 * r + 1) / (2 * s)]
  return 2 * angle * equator * (1 + flattening * (h1 * sinF * cosG - h2 * cosF * sinG))
}

/** Up to this far outside the radius of a place, users count as inside. */
const toleranceMetres = 100

/** Returns the nearest place, and the distance to its range. Without places, users are never outside. */
export function nearestPlace(places: readonly PunchSetting[], position: Coordinates) {
  let nearest: { place: PunchSetting; distance: number } | undefined
  for (const place of places) {
    if (!place.latitude || !place.longitude) continue
    const distance = distanceBetween(place, position)
    if (!nearest || distance < nearest.distance) nearest = { place, distance }
  }
  if (!nearest) return { metresOutside: 0 }
  const { place, distance } = nearest
  return { place, metresOutside: Math.max(0, Math.round(distance - (place.distance || 0) - toleranceMetres)) }
}
