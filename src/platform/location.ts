import { get } from '@/api/request'
import type { Address } from '@/api/records/address'
import { onPhone } from './system'

/** Degrees in GCJ-02, the system of the country's maps. */
export interface Place {
  latitude: number
  longitude: number
  /** Metres. */
  accuracy: number
  address: Address
}

const unknown: Address = { province: '', city: '', district: '', street: '', streetNum: '', poiName: '' }

/** Where the phone is. Fails when the user refuses or no position is found. */
export async function getLocation({ precise = true } = {}): Promise<Place> {
  const options = { enableHighAccuracy: precise, timeout: 15_000, maximumAge: precise ? 0 : 30_000 }
  const { coords } = await (onPhone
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
  const answer = await get<Address>('/places/address', { latitude, longitude })
  return { latitude, longitude, accuracy: coords.accuracy, address: answer?.data ?? unknown }
}
