import { onPhone } from './system'

/** Degrees in GCJ-02, the coordinate system of Chinese maps. */
export interface Position {
  latitude: number
  longitude: number
  /** In metres. */
  accuracy: number
}

/** The phone's position. Rejects if the user denies access or no position is found. */
export async function getPosition({ precise = true } = {}): Promise<Position> {
  const options = { enableHighAccuracy: precise, timeout: 15_000, maximumAge: precise ? 0 : 30_000 }
  const { coords } = await (onPhone ? phonePosition(options) : browserPosition(options))
  const { default: gcoord } = await import('gcoord')
  const [longitude, latitude] = gcoord.transform(
    [coords.longitude, coords.latitude],
    gcoord.WGS84,
    gcoord.GCJ02,
  )
  return { latitude, longitude, accuracy: coords.accuracy }
}

async function phonePosition(options: PositionOptions) {
  const { Geolocation } = await import('@capacitor/geolocation')
  return Geolocation.getCurrentPosition(options)
}

const browserPosition = (options: PositionOptions) =>
  new Promise<GeolocationPosition>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(resolve, reject, options),
  )
