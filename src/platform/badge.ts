import { onPhone } from './system'

/** The number on the app's icon; 0 takes it away. */
export async function updateBadgeNumber(count: number) {
  if (onPhone) {
    const { Badge } = await import('@capawesome/capacitor-badge')
    if ((await Badge.isSupported()).isSupported) await Badge.set({ count })
  } else if ('setAppBadge' in navigator) {
    await navigator.setAppBadge(count)
  }
}
