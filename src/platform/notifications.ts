import { onPhone } from './system'

export interface Notice {
  title: string
  body: string
  /** What `onNoticeTap` gets when the user taps the notice. */
  data?: unknown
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

let lastId = Date.now() % 1e9
/** Shows a notice of the system. False when the user does not allow them. */
export async function showNotice({ title, body, data }: Notice) {
  if (onPhone) {
    const { LocalNotifications } = await phoneNotices()
    if ((await LocalNotifications.checkPermissions()).display !== 'granted') return false
    await LocalNotifications.schedule({ notifications: [{ id: ++lastId, title, body, extra: data }] })
    return true
  }
  if (!worker || Notification.permission !== 'granted') return false
  await worker.register('/notices.js')
  await (await worker.ready).showNotification(title, { body, data, icon: '/icon.svg' })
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

/** Takes away the notices that still stand. */
export async function clearNotices() {
  if (onPhone) {
    const { LocalNotifications } = await phoneNotices()
    return LocalNotifications.removeAllDeliveredNotifications()
  }
  const standing = await (await worker?.getRegistration())?.getNotifications()
  standing?.forEach(notice => notice.close())
}
