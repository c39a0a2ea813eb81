import { isAndroid, onPhone } from './system'

/** What the system asks the user for. Choosing files and dialling need nothing: the system's own screens do them. */
export type SystemPermission = 'camera' | 'microphone' | 'location'

/**
 * Asks the system for a permission. `answered` is called once its dialog is done.
 * Yields 1 when granted, 0 when refused.
 */
export async function requestAndroidPermission(permissions: SystemPermission[], answered?: () => void) {
  try {
    for (const permission of permissions) if (!(await ask[permission]())) return 0
    return 1
  } catch {
    return 0
  } finally {
    answered?.()
  }
}

/** Browsers and web views ask the user when camera or microphone are opened, so this opens them for a moment. */
async function tryMedia(media: MediaStreamConstraints) {
  const stream = await navigator.mediaDevices.getUserMedia(media)
  stream.getTracks().forEach(track => track.stop())
  return true
}

const tryLocation = () =>
  new Promise<boolean>(resolve =>
    navigator.geolocation.getCurrentPosition(
      () => resolve(true),
      ({ code, PERMISSION_DENIED }) => resolve(code !== PERMISSION_DENIED),
      { maximumAge: Infinity },
    ),
  )

/** What a browser already knows of the user's answer. */
async function browserAnswer(name: PermissionName) {
  const status = await navigator.permissions?.query({ name }).catch(() => undefined)
  return status?.state === 'prompt' ? undefined : status && status.state === 'granted'
}

const ask: Record<SystemPermission, () => Promise<boolean>> = {
  // A browser takes pictures with the phone's own camera app.
  camera: async () => !isAndroid || tryMedia({ video: true }),
  microphone: async () => (await browserAnswer('microphone')) ?? tryMedia({ audio: true }),
  async location() {
    if (!isAndroid) return (await browserAnswer('geolocation')) ?? tryLocation()
    const { Geolocation } = await import('@capacitor/geolocation')
    return (await Geolocation.requestPermissions()).location === 'granted'
  },
}

/** Whether the position may be read by now. Nobody is asked. */
export async function canLocate() {
  if (!onPhone) return !!(await browserAnswer('geolocation'))
  const { Geolocation } = await import('@capacitor/geolocation')
  const status = await Geolocation.checkPermissions().catch(() => undefined)
  return status?.location === 'granted'
}

/** Opens the system's settings of this app. False where only the user can find them: in a browser. */
export async function gotoAppPermissionSetting() {
  if (!onPhone) return false
  const { AndroidSettings, IOSSettings, NativeSettings } = await import('capacitor-native-settings')
  await NativeSettings.open({
    optionAndroid: AndroidSettings.ApplicationDetails,
    optionIOS: IOSSettings.App,
  })
  return true
}
