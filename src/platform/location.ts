import { isAndroid, isIOS } from './system'

/** The parts of an address, each empty when unknown. */
export interface Address {
  province: string
  city: string
  district: string
  street: string
  streetNum: string
  poiName: string
}

/** Degrees in GCJ-02, the system of the country's maps. */
export interface Place {
  latitude: number
  longitude: number
  /** Metres. */
  accuracy: number
  address: Address
}

const noAddress: Address = { province: '', city: '', district: '', street: '', streetNum: '', poiName: '' }

/** Where the phone is. Fails when the user refuses or no position is found. */
export async function getLocation({ precise = true } = {}): Promise<Place> {
  const options = { enableHighAccuracy: precise, timeout: 15_000, maximumAge: precise ? 0 : 30_000 }
  const { coords } = await (isAndroid || isIOS
    ? import('@capacitor/geolocation').then(({ Geolocation }) => Geolocation.getCurrentPosition(options))
    : new Promise<GeolocationPosition>((resolve, reject) =>
        navigator.geolocation.getCurrentPosition(resolve, reject, options),
      ))
  const { default: gcoord } = await import('gcoord')
  const [longitude, latitude] = gcoord.transform(
    [coords.longitude, coords.latitude],
    gcoord.WGS84,
    gcoord.GCJ02,
  )
  return { latitude, longitude, accuracy: coords.accuracy, address: noAddress }
}
