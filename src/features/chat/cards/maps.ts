import { openPage } from '@/app/navigation/pageStack'
import { openLink } from '@/platform/links'
import type { Position } from '@/platform/location'
import { isIOS, onPhone } from '@/platform/system'

/** Link to a place in the phone's map app, which reads the name unencoded, up to the next "&". */
export const mapLink = ({ latitude, longitude }: Omit<Position, 'accuracy'>, name = '') =>
  `${isIOS ? 'ios' : 'android'}amap://viewMap?sourceApplication=Morvanta&poiname=${name.replaceAll('&', '＆')}&lat=${latitude.toFixed(6)}&lon=${longitude.toFixed(6)}&dev=0`

/**
 * Opens a place in the map app, also if the link was made for the other type of phone. Browsers use the app's own
 * map. Other links do nothing.
 */
export async function openMap(link: string) {
  const [, place] = /^(?:android|ios)amap:(.*)/is.exec(link) ?? []
  if (!place) return
  if (onPhone) return void (await openLink(`${isIOS ? 'ios' : 'android'}amap:${place}`))
  const [latitude, longitude] = ['lat', 'lon'].map(name => new RegExp(`&${name}=([-\\d.]+)`).exec(place)?.[1])
  if (latitude && longitude) await openPage('/subPackages/map/index', { longitude, latitude })
}
