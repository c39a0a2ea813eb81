import { isAndroid, isIOS } from './system'

/** Hands an address to the system: a web page to the browser, any other to the app it belongs to. */
export async function openLink(address: string) {
  if (isAndroid || isIOS) {
    const { AppLauncher } = await import('@capacitor/app-launcher')
    return (await AppLauncher.openUrl({ url: address })).completed
  }
  if (/^https?:/.test(address)) return Boolean(window.open(address, '_blank'))
  window.location.href = address
  return true
}

/** Whether an app is there, by its package name on Android and its scheme on iOS. A browser can't tell: yes. */
export async function isAppInstalled({ android, ios }: { android: string; ios: string }) {
  if (!isAndroid && !isIOS) return true
  const { AppLauncher } = await import('@capacitor/app-launcher')
  return (await AppLauncher.canOpenUrl({ url: isAndroid ? android : ios })).value
}
