import { onBeforeUnmount } from 'vue'
import { sessionToken } from '@/api/currentSession'
import { requestEvents } from '@/api/request'
import { isForeground, onForeground } from '@/platform/network'
import { onPhone } from '@/platform/system'
import { getForUser, saveForUser } from '@/stores/userStorage'

const storageKey = 'forms'
const maxStored = 20

/**
 * Stores unsaved input for the same user when the session expires, and while the app is in the background, where phones
 * may end it. `restored` is what was stored under this name.
 */
export function useStoredDraft<Draft extends object>(name: string, unsaved: () => Draft | undefined) {
  function take() {
    const { [name]: draft = null, ...others } = getForUser<Record<string, Draft>>(storageKey) ?? {}
    if (draft) saveForUser(storageKey, others)
    return draft
  }
  function store() {
    const draft = unsaved()
    if (!draft) return
    const drafts = Object.entries({ ...getForUser<object>(storageKey), [name]: draft })
    saveForUser(storageKey, Object.fromEntries(drafts.slice(-maxStored)))
  }
  let isSessionOver = false
  function onSessionOver({ token }: { token: string }) {
    if (token !== sessionToken.value) return
    isSessionOver = true
    store()
  }
  requestEvents.on('sessionOver', onSessionOver)
  // Browsers restore a window by themselves.
  const stopListening = onPhone
    ? onForeground(isFront => void (isFront ? isSessionOver || take() : store()))
    : () => {}
  onBeforeUnmount(() => {
    requestEvents.off('sessionOver', onSessionOver)
    stopListening()
    // The input was saved or given up. After the session it stays stored: nobody is signed in here.
    take()
  })
  return {
    restored: take(),
    /** For what is saved while the app is in the background: it must not come back as a draft. */
    renew() {
      if (!onPhone || isForeground()) return
      take()
      store()
    },
  }
}
