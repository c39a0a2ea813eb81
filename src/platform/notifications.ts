import { isAndroid, isIOS } from './system'

export interface Notice {
  title: string
  body: string
  /** Comes back when the user taps the notice. */
  data?: unknown
}

const onPhone = isAndroid || isIOS
const phoneNotices = () => import('@capacitor/local-notifications').then(module => module.LocalNotifications)
const tapped = new Set<(data: unknown) => void>()

/** Asks whether the app may show notices; browsers want a tap of the user first. */
export async function allowNotices() {
  if (onPhone) return (await (await phoneNotices()).requestPermissions()).display === 'granted'
  return 'Notification' in window && (await Notification.requestPermission()) === 'granted'
}

let lastId = 0
/** Shows a notice of the system, if the user allows them. */
export async function showNotice({ title, body, data }: Notice) {
  if (onPhone) {
    const notices = await phoneNotices()
    await notices.schedule({ notifications: [{ id: ++lastId, title, body, extra: data }] })
  } else if ('Notification' in window && Notification.permission === 'granted') {
    const notice = new Notification(title, { body, icon: '/icon.svg' })
    notice.onclick = () => {
      window.focus()
      notice.close()
      tapped.forEach(handler => handler(data))
    }
  }
}

/** Calls back with the data of a notice that the user taps. Gives the function that ends it. */
export function onNoticeTap(handler: (data: unknown) => void) {
  if (onPhone) {
    const listener = phoneNotices().then(notices =>
      notices.addListener('localNotificationActionPerformed', ({ notification }) =>
        handler(notification.extra),
      ),
    )
    return () => void listener.then(({ remove }) => remove())
  }
  tapped.add(handler)
  return () => void tapped.delete(handler)
}

/** Takes away the notices that still stand. */
export async function clearNotices() {
  if (onPhone) await (await phoneNotices()).removeAllDeliveredNotifications()
}
