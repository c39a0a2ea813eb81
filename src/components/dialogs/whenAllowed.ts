import type { VNode } from 'vue'
import { showOver } from '@/app/overlay'
import Authorize from './Authorize.vue'
import type { PermissionKey } from './permissions'

type Prompt = InstanceType<typeof Authorize>

/** Has the prompt stand over the page for as long as it has something to ask or to tell. */
const open = (use: (prompt: Prompt) => unknown) =>
  void showOver(Authorize, {
    onVnodeMounted: ({ component }: VNode) => queueMicrotask(() => void use(component!.exposed as Prompt)),
  })

/** `Authorize` for those who have no component to put it into: does something once it is allowed. */
export const whenAllowed = (key: PermissionKey, run: () => void) => open(prompt => prompt.showView(key, run))

/** Says that the position could not be read, and where to allow it. */
export const tellNoPosition = () => open(prompt => prompt.locationFail())
