import { isAndroid, onPhone } from './system'

/** Opens an address: web pages in the browser, others in the app that handles them. */
export async function openLink(address: string) {
  if (onPhone) {
    const { AppLauncher } = await import('@capacitor/app-launcher')
    return (await AppLauncher.openUrl({ url: address })).completed
  }
  if (/^https?:/.test(address)) {
    const page = window.open(address, '_blank')
    // Prevents the other page from navigating the app. `noopener` would do this too, but hide whether the tab was
    // opened.
    if (page) page.opener = null
    return Boolean(page)
  }
  window.location.href = address
  return true
}

export const dial = (number: string) => openLink(`tel:${number.replace(/[^\d+*#,]/g, '')}`)

/**
 * Whether an app is installed, by its Android package name or iOS scheme. Always true in browsers, which can't tell.
 */
export async function isAppInstalled({ android, ios }: { android: string; ios: string }) {
  if (!onPhone) return true
  const { AppLauncher } = await import('@capacitor/app-launcher')
  return (await AppLauncher.canOpenUrl({ url: isAndroid ? android : ios })).value
}
