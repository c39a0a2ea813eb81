import type { NamedPlace } from '@/api/records/address'
import { usePageAnswer } from '@/app/navigation/pageState'
import { openForAnswer, openPage } from '@/app/navigation/pageStack'

const path = '/common_packages/place/index'

export interface ChosenPlace extends NamedPlace {
  /** Whether the user has entered the address. Then it doesn't follow the pin. */
  isWritten: boolean
}

interface InitialPlace {
  latitude?: number
  longitude?: number
  /** Initial search text. */
  keyword?: string
  /** Address that the user has entered. It stays when the pin moves. */
  address?: string
  /** Address that belongs to the point. It stays until the pin moves. */
  found?: string
}

/**
 * Lets the user choose a place on the map, which opens at the given point. Without a point and `keyword`, it opens at
 * the phone's position. `undefined` if they go back.
 */
export const choosePlace = (start: InitialPlace = {}) => openForAnswer<ChosenPlace>(path, { ...start })

/** Like `choosePlace`, but `take` gets the place even if the app was reloaded in the meantime. */
export function usePlaceAnswer(take: (place: ChosenPlace) => void) {
  const ask = usePageAnswer(take)
  return (start: InitialPlace) => ask(path, { ...start })
}

export function showPlace({ latitude, longitude }: { latitude?: number | ''; longitude?: number | '' }) {
  if (longitude && latitude) void openPage('/subPackages/map/index', { longitude, latitude })
}
