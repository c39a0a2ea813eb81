import { openLink } from '@/platform/links'
import type { Position } from '@/platform/location'
import { isIOS } from '@/platform/system'

/** A place for the phone's map app, which reads the name as it stands up to the next "&". */
export const mapLink = ({ latitude, longitude }: Omit<Position, 'accuracy'>, name = '') =>
  `${isIOS ? 'ios' : 'android'}amap://viewMap?sourceApplication=Morvanta&poiname=${name.replaceAll('&', '＆')}&lat=${latitude.toFixed(6)}&lon=${longitude.toFixed(6)}&dev=0`

/** Shows a place in the map app, whichever sort of phone it comes from. Other links go nowhere. */
export async function openMap(link: string) {
  const [, place] = /^(?:android|ios)amap:(.*)/is.exec(link) ?? []
  if (place) await openLink(`${isIOS ? 'ios' : 'android'}amap:${place}`)
}

/** What the sender has called the place. */
export const placeName = (link: string) => /poiname=([^&]*)/.exec(link)?.[1] ?? ''
