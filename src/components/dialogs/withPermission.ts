import type { VNode } from 'vue'
import { showOverlay } from '@/app/navigation/overlay'
import { localSave } from '@/platform/storage'
import PermissionPrompt from './PermissionPrompt.vue'
import { isPermissionDenied, permissionAnswers, permissionTips, type PermissionKey } from './permissions'

type Prompt = InstanceType<typeof PermissionPrompt>

/** Has the prompt stand over the page for as long as it has something to ask or to tell. */
const open = (use: (prompt: Prompt) => unknown) =>
  void showOverlay(PermissionPrompt, {
    onVnodeMounted: ({ component }: VNode) => queueMicrotask(() => void use(component!.exposed as Prompt)),
  })

/** `PermissionPrompt` for those who have no component to put it into: does something once it is allowed. */
export const withPermission = (key: PermissionKey, run: () => void) =>
  open(prompt => prompt.showView(key, run))

/** Says that the position could not be read, and where to allow it. */
export const showLocationDenied = () => open(prompt => prompt.tellRefusal('LOCATION'))

const patience = 30_000
const retries = new Map<PermissionKey, number>()

/**
 * For a device operation that failed although the prompt let it through: when the user has taken the
 * permission back, forgets the stored answer and retries once. If that is refused too, the system's settings forbid
 * it, and the user reads so. Other failures and a cancel change nothing.
 */
export function retryIfDenied(key: PermissionKey, failure: unknown, retry: () => void) {
  if (!isPermissionDenied(failure)) return
  const answers = permissionAnswers()
  delete answers[permissionTips[key].key]
  localSave('permission', answers)
  const now = Date.now()
  if (now - (retries.get(key) ?? -Infinity) < patience) return open(prompt => prompt.tellRefusal(key))
  retries.set(key, now)
  retry()
}
