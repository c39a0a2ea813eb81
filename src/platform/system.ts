/** By what the phones' shells put into their web views. Capacitor looks at the same, but takes 15 KB to ask. */
const { androidBridge, webkit } = globalThis as {
  androidBridge?: unknown
  webkit?: { messageHandlers?: { bridge?: unknown } }
}
export const platform = androidBridge ? 'android' : webkit?.messageHandlers?.bridge ? 'ios' : 'web'
export const isIOS = platform === 'ios'
export const isAndroid = platform === 'android'
/**
 * In the phone's own shell, not in a browser. Its plugins load with their first use: await the module and take the
 * plugin out of it. A plugin answers to every name, `then` too, so a promise of the plugin itself never settles.
 */
export const onPhone = isIOS || isAndroid

/**
 * Android shows what was there before the app, which goes on and still announces messages. iPhones and browsers let
 * no app do that: there the page stays.
 */
export async function leaveApp() {
  if (isAndroid) await (await import('@capacitor/app')).App.minimizeApp()
}

/** Android's back button, or a swipe from the edge of an iPhone. Browsers go back by themselves. */
export async function onBackButton(handler: () => void) {
  if (isAndroid) await (await import('@capacitor/app')).App.addListener('backButton', handler)
  else if (isIOS) (await import('./edgeSwipe')).onEdgeSwipe(handler)
}

/** In an older web view of Android the shell keeps the app between the system's bars, which have its own background. */
const liesUnderBars = !isAndroid || Number(/Chrome\/(\d+)/.exec(navigator.userAgent)?.[1]) >= 140

/** Colours what the clock and its neighbours lie on. In its shell the app lies under them, and only they change. */
export async function setStatusBar(colour: string, isDark: boolean) {
  const tag = document.querySelector<HTMLMetaElement>('meta[name=theme-color]')!
  // Browsers know no variables there.
  tag.style.color = colour
  tag.content = getComputedStyle(tag).color
  if (!onPhone) return
  const { SystemBars, SystemBarsStyle, SystemBarType } = await import('@capacitor/core')
  const style = isDark ? SystemBarsStyle.Dark : SystemBarsStyle.Light
  await SystemBars.setStyle(
    liesUnderBars ? { style, bar: SystemBarType.StatusBar } : { style: SystemBarsStyle.Default },
  )
}
