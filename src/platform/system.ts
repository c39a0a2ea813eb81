/** Set by the Android and iOS apps in their web views. Capacitor uses the same test, but would add 15 KB here. */
const { androidBridge, webkit } = globalThis as {
  androidBridge?: unknown
  webkit?: { messageHandlers?: { bridge?: unknown } }
}
export const platform = androidBridge ? 'android' : webkit?.messageHandlers?.bridge ? 'ios' : 'web'
export const isIOS = platform === 'ios'
export const isAndroid = platform === 'android'
/**
 * True in the Android and iOS apps. Import Capacitor plugins when they are needed: await the module, then take the
 * plugin from it. Never return a plugin from a promise: plugins have every method, also `then`, so the promise would
 * never resolve.
 */
export const onPhone = isIOS || isAndroid

/**
 * On Android, the app moves to the background and still receives messages. iPhones and browsers don't allow this, so
 * there the page stays open.
 */
export async function leaveApp() {
  if (isAndroid) await (await import('@capacitor/app')).App.minimizeApp()
}

/**
 * Calls `handler` for Android's back button and for swipes from the edge on iPhones. Browsers go back by themselves.
 */
export async function onBackButton(handler: () => void) {
  if (isAndroid) await (await import('@capacitor/app')).App.addListener('backButton', handler)
  else if (isIOS) (await import('./edgeSwipe')).onEdgeSwipe(handler)
}

/** With older Android web views, the app is shown between the system's bars, which have their own background. */
const isBehindStatusBar = !isAndroid || Number(/Chrome\/(\d+)/.exec(navigator.userAgent)?.[1]) >= 140

/** Sets the colour of the status bar. In the phone apps the page shows through it, so only the text colour changes. */
export async function setStatusBar(colour: string, isDark: boolean) {
  const tag = document.querySelector<HTMLMetaElement>('meta[name=theme-color]')!
  // The tag doesn't support CSS variables, so the browser resolves the colour.
  tag.style.color = colour
  tag.content = getComputedStyle(tag).color
  if (!onPhone) return
  const { SystemBars, SystemBarsStyle, SystemBarType } = await import('@capacitor/core')
  const style = isDark ? SystemBarsStyle.Dark : SystemBarsStyle.Light
  await SystemBars.setStyle(
    isBehindStatusBar ? { style, bar: SystemBarType.StatusBar } : { style: SystemBarsStyle.Default },
  )
}
