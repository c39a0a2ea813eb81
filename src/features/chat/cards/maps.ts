import { openPage } from '@/app/navigation/pageStack'
import { openLink } from '@/platform/links'
import type { Position } from '@/platform/location'
import { isIOS, onPhone } from '@/platform/system'

/** A place for the phone's map app, which reads the name as it stands up to the next "&". */
export const mapLink = ({ latitude, longitude }: Omit<Position, 'accuracy'>, name = '') =>
  `${isIOS ? 'ios' : 'android'}amap://viewMap?sourceApplication=Morvanta&poiname=${name.replaceAll('&', '＆')}&lat=${latitude.toFixed(6)}&lon=${longitude.toFixed(6)}&dev=0`

/**
 * Shows a place in the map app, whichever sort of phone it comes from; a browser, which may have none, on the app's own
 * map. Other links go nowhere.
 */
export async function openMap(link: string) {
  const [, place] = /^(?:android|ios)amap:(.*)/is.exec(link) ?? []
  if (!place) return
  if (onPhone) return void (await openLink(`${isIOS ? 'ios' : 'android'}amap:${place}`))
  const [latitude, longitude] = ['lat', 'lon'].map(name => new RegExp(`&${name}=([-\\d.]+)`).exec(place)?.[1])
  if (latitude && longitude) await openPage('/subPackages/map/index', { longitude, latitude })
}
