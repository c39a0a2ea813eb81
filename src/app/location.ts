import { getAddress } from '@/api/places'
import type { Address } from '@/api/records/address'
import { getPosition, type Position } from '@/platform/location'

export interface Place extends Position {
  address: Address
}

const unknown: Address = { province: '', city: '', district: '', street: '', streetNum: '', poiName: '' }

/** The phone's position and address. Rejects if the user denies access or no position is found. */
export async function getLocation(options?: { precise?: boolean }): Promise<Place> {
  const position = await getPosition(options)
  const { latitude, longitude } = position
  const answer = await getAddress({ latitude, longitude })
  return { ...position, address: answer?.data ?? unknown }
}
