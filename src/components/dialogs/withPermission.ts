import type { VNode } from 'vue'
import { showOverlay } from '@/app/navigation/overlay'
import { localSave } from '@/platform/storage'
import PermissionPrompt from './PermissionPrompt.vue'
import { isPermissionDenied, permissionAnswers, permissionTips, type PermissionKey } from './permissions'

type Prompt = InstanceType<typeof PermissionPrompt>

/** Shows the prompt over the page until it is closed. */
const showPrompt = (use: (prompt: Prompt) => unknown) =>
  void showOverlay(PermissionPrompt, {
    onVnodeMounted: ({ component }: VNode) => queueMicrotask(() => void use(component!.exposed as Prompt)),
  })

/** Runs an operation as soon as it is allowed. For code without a `PermissionPrompt`. */
export const withPermission = (key: PermissionKey, run: () => void) =>
  showPrompt(prompt => prompt.showView(key, run))

/** Shows that the app may not read the position, with a button to the settings. */
export const showLocationDenied = () => showPrompt(prompt => prompt.tellRefusal('LOCATION'))

const retryInterval = 30_000
const retries = new Map<PermissionKey, number>()

/**
 * For operations that fail although the permission was granted. If the user has revoked it, the stored answer is
 * removed and the operation is retried once. If that fails too, a dialog refers to the phone's settings. Other errors
 * are ignored.
 */
export function retryIfDenied(key: PermissionKey, failure: unknown, retry: () => void) {
  if (!isPermissionDenied(failure)) return
  const answers = permissionAnswers()
  delete answers[permissionTips[key].key]
  localSave('permission', answers)
  const now = Date.now()
  if (now - (retries.get(key) ?? -Infinity) < retryInterval)
    return showPrompt(prompt => prompt.tellRefusal(key))
  retries.set(key, now)
  retry()
}
