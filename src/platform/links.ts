import { isAndroid, onPhone } from './system'

/** Hands an address to the system: a web page to the browser, any other to the app it belongs to. */
export async function openLink(address: string) {
  if (onPhone) {
    const { AppLauncher } = await import('@capacitor/app-launcher')
    return (await AppLauncher.openUrl({ url: address })).completed
  }
  if (/^https?:/.test(address)) {
    const page = window.open(address, '_blank')
    // A foreign page could lead the app elsewhere. Asking for `noopener` would hide whether it opened.
    if (page) page.opener = null
    return Boolean(page)
  }
  window.location.href = address
  return true
}

/** Opens the phone's dialler with the number filled in. */
export const dial = (number: string) => openLink(`tel:${number.replace(/[^\d+*#,]/g, '')}`)

/** Whether an app is there, by its package name on Android and its scheme on iOS. In a browser always true, since it can't tell. */
export async function isAppInstalled({ android, ios }: { android: string; ios: string }) {
  if (!onPhone) return true
  const { AppLauncher } = await import('@capacitor/app-launcher')
  return (await AppLauncher.canOpenUrl({ url: isAndroid ? android : ios })).value
}
