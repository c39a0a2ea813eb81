import { onPhone } from './system'

/** Sets the number on the app icon; 0 removes it. */
export async function updateBadgeNumber(count: number) {
  if (onPhone) {
    const { Badge } = await import('@capawesome/capacitor-badge')
    if ((await Badge.isSupported()).isSupported) await Badge.set({ count })
  } else if ('setAppBadge' in navigator) {
    await navigator.setAppBadge(count)
  }
}
