import { onPhone } from './system'

export interface Notice {
  title: string
  body: string
  /** Passed to `onNoticeTap` when the user taps the notification. */
  data?: unknown
  /** Key of the notification. A new one replaces the one with the same key. */
  place: string
}

const loadPhoneNotifications = () => import('@capacitor/local-notifications')

/** Undefined where browsers can't show notifications: on http addresses, and in tabs on iPhones. */
const worker =
  'Notification' in globalThis && 'serviceWorker' in navigator ? navigator.serviceWorker : undefined

/** Asks for permission to show notifications. Browsers only allow this after a tap. */
export async function allowNotices() {
  if (onPhone) {
    const { LocalNotifications } = await loadPhoneNotifications()
    return (await LocalNotifications.requestPermissions()).display === 'granted'
  }
  if (!worker) return false
  if (Notification.permission === 'default')
    await new Promise(resolve => window.addEventListener('click', resolve, { once: true }))
  return (await Notification.requestPermission()) === 'granted'
}

/** Converts a notification's key to a number, since phones only accept numbers. */
const toNotificationId = (place: string) =>
  [...place].reduce((sum, sign) => (sum * 31 + sign.codePointAt(0)!) % 2 ** 31, 0)

/** Shows a system notification. Returns false without permission. */
export async function showNotice({ title, body, data, place }: Notice) {
  if (onPhone) {
    const { LocalNotifications } = await loadPhoneNotifications()
    if ((await LocalNotifications.checkPermissions()).display !== 'granted') return false
    const id = toNotificationId(place)
    await LocalNotifications.schedule({ notifications: [{ id, title, body, extra: data }] })
    return true
  }
  if (!worker || Notification.permission !== 'granted') return false
  await worker.register('/notices.js')
  const options = { body, data, icon: '/icon.svg', tag: place, renotify: true }
  await (await worker.ready).showNotification(title, options)
  return true
}

/** Calls `handler` with the `data` of each tapped notification, also of the one that started the app. */
export async function onNoticeTap(handler: (data: unknown) => void) {
  if (onPhone) {
    const { LocalNotifications } = await loadPhoneNotifications()
    await LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) =>
      handler(notification.extra),
    )
    return
  }
  worker?.addEventListener('message', ({ data }) => handler(data))
  // Requests the `data` of a tap that the worker has stored while the app was closed.
  void worker?.ready.then(({ active }) => active?.postMessage('listening'))
}

/** Removes all notifications, or those with the given keys. */
export async function clearNotices(places?: string[]) {
  if (onPhone) {
    const { LocalNotifications } = await loadPhoneNotifications()
    return places
      ? LocalNotifications.removeDeliveredNotificationsById({ ids: places.map(toNotificationId) })
      : LocalNotifications.removeAllDeliveredNotifications()
  }
  const notifications = await (await worker?.getRegistration())?.getNotifications()
  for (const notice of notifications ?? []) if (!places || places.includes(notice.tag)) notice.close()
}
