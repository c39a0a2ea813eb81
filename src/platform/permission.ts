import { isAndroid, onPhone } from './system'

/** Choosing files and dialling need no permission, since the system has its own screens for them. */
export type SystemPermission = 'camera' | 'microphone' | 'location'

/** Asks for permissions. `onAnswered` is called after the system's dialogs. Returns 1 if all are granted, else 0. */
export async function requestAndroidPermission(permissions: SystemPermission[], onAnswered?: () => void) {
  try {
    for (const permission of permissions) if (!(await requests[permission]())) return 0
    return 1
  } catch {
    return 0
  } finally {
    onAnswered?.()
  }
}

/** Browsers and web views only ask for permission when the camera or microphone is opened. */
async function openMediaBriefly(media: MediaStreamConstraints) {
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

/** The answer that the user has already given to the browser, if any. */
async function browserPermission(name: PermissionName) {
  const status = await navigator.permissions?.query({ name }).catch(() => undefined)
  return status?.state === 'prompt' ? undefined : status && status.state === 'granted'
}

const requests: Record<SystemPermission, () => Promise<boolean>> = {
  // Only needed in the Android app. Elsewhere, the system's own camera screen takes the pictures.
  camera: async () => !isAndroid || openMediaBriefly({ video: true }),
  microphone: async () => (await browserPermission('microphone')) ?? openMediaBriefly({ audio: true }),
  async location() {
    if (!isAndroid) return (await browserPermission('geolocation')) ?? tryLocation()
    const { Geolocation } = await import('@capacitor/geolocation')
    return (await Geolocation.requestPermissions()).location === 'granted'
  },
}

/** Whether the app may read the position. Doesn't ask the user. */
export async function canLocate() {
  if (!onPhone) return !!(await browserPermission('geolocation'))
  const { Geolocation } = await import('@capacitor/geolocation')
  const status = await Geolocation.checkPermissions().catch(() => undefined)
  return status?.location === 'granted'
}

/** Opens the app's page in the system settings. Returns false in browsers, where this isn't possible. */
export async function gotoAppPermissionSetting() {
  if (!onPhone) return false
  const { AndroidSettings, IOSSettings, NativeSettings } = await import('capacitor-native-settings')
  await NativeSettings.open({
    optionAndroid: AndroidSettings.ApplicationDetails,
    optionIOS: IOSSettings.App,
  })
  return true
}
