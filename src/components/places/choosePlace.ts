import type { NamedPlace } from '@/api/records/address'
import { usePageAnswer } from '@/app/navigation/pageState'
import { openForAnswer, openPage } from '@/app/navigation/pageStack'

const path = '/common_packages/place/index'

export interface ChosenPlace extends NamedPlace {
  /** The user wrote the address: it does not follow the pin. */
  isWritten: boolean
}

interface Start {
  latitude?: number
  longitude?: number
  /** What to search for at first. */
  keyword?: string
  /** What the user wrote as the address. It stays when the pin moves. */
  address?: string
  /** The address that came with the point. It stays until the pin moves. */
  found?: string
}

/**
 * Lets the user choose a place on the map; nothing when they go back. Phones and browsers have no such page of
 * their own. Begins at the given point or, without one, where the phone is.
 */
export const choosePlace = (start: Start = {}) => openForAnswer<ChosenPlace>(path, { ...start })

/** The same for a field, which gets the place also after a reload of the app. */
export function usePlaceAnswer(take: (place: ChosenPlace) => void) {
  const ask = usePageAnswer(take)
  return (start: Start) => ask(path, { ...start })
}

/** Shows a point on the map, if it is known. */
export function showPlace({ latitude, longitude }: { latitude?: number | ''; longitude?: number | '' }) {
  if (longitude && latitude) void openPage('/subPackages/map/index', { longitude, latitude })
}
