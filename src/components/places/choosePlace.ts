import type { NamedPlace } from '@/api/records/address'
import { openForAnswer } from '@/app/pageStack'

/**
 * Lets the user choose a place on the map; nothing when they go back. Phones and browsers have no such page of
 * their own. Begins at the given point or, without one, where the phone is.
 */
export const choosePlace = (start: { latitude?: number; longitude?: number; keyword?: string } = {}) =>
  openForAnswer<NamedPlace>('/common_packages/place/index', start)
