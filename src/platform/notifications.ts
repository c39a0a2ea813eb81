import { onPhone } from './system'

export interface Notice {
  title: string
  body: string
  /** What `onNoticeTap` gets when the user taps the notice. */
  data?: unknown
  /** Names its place: the next notice there follows this one. */
  place: string
}

const phoneNotices = () => import('@capacitor/local-notifications')

/** Browsers without a worker, as on an address that is not secure, show no notices. Nor does a tab on an iPhone. */
const worker =
  'Notification' in globalThis && 'serviceWorker' in navigator ? navigator.serviceWorker : undefined

/** Asks whether the app may show notices. Browsers let it ask only after a tap of the user. */
export async function allowNotices() {
  if (onPhone) {
    const { LocalNotifications } = await phoneNotices()
    return (await LocalNotifications.requestPermissions()).display === 'granted'
  }
  if (!worker) return false
  if (Notification.permission === 'default')
    await new Promise(resolve => window.addEventListener('click', resolve, { once: true }))
  return (await Notification.requestPermission()) === 'granted'
}

/** Phones know the place of a notice by a number. */
const numberOf = (place: string) =>
  [...place].reduce((sum, sign) => (sum * 31 + sign.codePointAt(0)!) % 2 ** 31, 0)

/** Shows a notice of the system. False when the user does not allow them. */
export async function showNotice({ title, body, data, place }: Notice) {
  if (onPhone) {
    const { LocalNotifications } = await phoneNotices()
    if ((await LocalNotifications.checkPermissions()).display !== 'granted') return false
    const id = numberOf(place)
    await LocalNotifications.schedule({ notifications: [{ id, title, body, extra: data }] })
    return true
  }
  if (!worker || Notification.permission !== 'granted') return false
  await worker.register('/notices.js')
  const look = { body, data, icon: '/icon.svg', tag: place, renotify: true }
  await (await worker.ready).showNotification(title, look)
  return true
}

/** Calls back with the data of each notice that the user taps, also of the one that started the app. */
export async function onNoticeTap(handler: (data: unknown) => void) {
  if (onPhone) {
    const { LocalNotifications } = await phoneNotices()
    await LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) =>
      handler(notification.extra),
    )
    return
  }
  worker?.addEventListener('message', ({ data }) => handler(data))
  // The worker keeps what was tapped while the app was closed.
  void worker?.ready.then(({ active }) => active?.postMessage('listening'))
}

/** Takes away the notices that still stand, all of them or those in some places. */
export async function clearNotices(places?: string[]) {
  if (onPhone) {
    const { LocalNotifications } = await phoneNotices()
    return places
      ? LocalNotifications.removeDeliveredNotificationsById({ ids: places.map(numberOf) })
      : LocalNotifications.removeAllDeliveredNotifications()
  }
  const standing = await (await worker?.getRegistration())?.getNotifications()
  for (const notice of standing ?? []) if (!places || places.includes(notice.tag)) notice.close()
}
