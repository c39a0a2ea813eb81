import type { VNode } from 'vue'
import { showOverlay } from '@/app/overlay'
import { localSave } from '@/platform/storage'
import Authorize from './Authorize.vue'
import { isRefusal, permissionAnswers, tipsConfig, type PermissionKey } from './permissions'

type Prompt = InstanceType<typeof Authorize>

/** Has the prompt stand over the page for as long as it has something to ask or to tell. */
const open = (use: (prompt: Prompt) => unknown) =>
  void showOverlay(Authorize, {
    onVnodeMounted: ({ component }: VNode) => queueMicrotask(() => void use(component!.exposed as Prompt)),
  })

/** `Authorize` for those who have no component to put it into: does something once it is allowed. */
export const whenAllowed = (key: PermissionKey, run: () => void) => open(prompt => prompt.showView(key, run))

/** Says that the position could not be read, and where to allow it. */
export const tellNoPosition = () => open(prompt => prompt.tellRefusal('LOCATION'))

const patience = 30_000
const retries = new Map<PermissionKey, number>()

/**
 * For a device operation that failed although the prompt let it through: when the user has taken the
 * permission back, forgets the stored answer and retries once. If that is refused too, the system's settings forbid
 * it, and the user reads so. Other failures and a cancel change nothing.
 */
export function clearPermissionStorageKey(key: PermissionKey, failure: unknown, retry: () => void) {
  if (!isRefusal(failure)) return
  const answers = permissionAnswers()
  delete answers[tipsConfig[key].key]
  localSave('permission', answers)
  const now = Date.now()
  if (now - (retries.get(key) ?? -Infinity) < patience) return open(prompt => prompt.tellRefusal(key))
  retries.set(key, now)
  retry()
}
