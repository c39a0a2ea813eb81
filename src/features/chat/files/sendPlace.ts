import type { NamedPlace } from '@/api/records/address'
import { toast, hideLoading, showLoading } from '@/app/toasts'
import { imgConf } from '@/app/files/pictures'
import { topPage } from '@/app/navigation/pageStack'
import type { CustomMessagePayload } from '@/chat/client/types'
import { chooseOption } from '@/components/dialogs/chooseOption'
import { showLocationDenied } from '@/components/dialogs/withPermission'
import { choosePlace } from '@/components/places/choosePlace'
import { isAppInstalled } from '@/platform/links'
import { getPosition } from '@/platform/location'
import { mapLink } from '../cards/maps'
import type { InputContext } from '../input/inputContext'

const placePayload = (place: NamedPlace, to: string): CustomMessagePayload => ({
  description: 'textLink',
  extension: '',
  data: JSON.stringify({
    businessID: 'order',
    title: `${to}位置分享`,
    description: '',
    price: '',
    link: mapLink(place, place.address),
    imageUrl: imgConf.location,
  }),
})

/** Lets the user choose a place nearby and sends it. Receivers can open it on a map. */
export async function sendPosition(input: InputContext) {
  if (!(await chooseOption(['发送位置']))) return
  const page = topPage()
  void showLoading('定位中')
  const position = await getPosition()
    .catch(() => undefined)
    .finally(hideLoading)
  // On another chat's page, the map would look as if the place were sent there.
  if (page !== topPage()) return
  if (!position) return showLocationDenied()
  if (!(await isAppInstalled({ android: 'com.autonavi.minimap', ios: 'iosamap://' })))
    return toast('请安装高德地图,谢谢')
  const { latitude, longitude } = position
  const place = await choosePlace({ latitude, longitude })
  if (!place) return
  await input.sendMessage((client, receiver) =>
    client.createCustomMessage({
      ...receiver,
      payload: placePayload(place, receiver.to),
      needReadReceipt: true,
    }),
  )
}
