import { onBeforeUnmount } from 'vue'
import { sessionToken } from '@/api/currentSession'
import { requestEvents } from '@/api/request'
import { isForeground, onForeground } from '@/platform/network'
import { onPhone } from '@/platform/system'
import { getForUser, saveForUser } from '@/stores/userStorage'

const storageKey = 'forms'
const maxStored = 20

/**
 * Stores a draft of unsaved input when the session expires, and while the app is in the background, where phones may
 * close it. `restored` is the same user's draft with this name.
 */
export function useStoredDraft<Draft extends object>(name: string, unsaved: () => Draft | undefined) {
  function takeDraft() {
    const { [name]: draft = null, ...others } = getForUser<Record<string, Draft>>(storageKey) ?? {}
    if (draft) saveForUser(storageKey, others)
    return draft
  }
  function storeDraft() {
    const draft = unsaved()
    if (!draft) return
    const drafts = Object.entries({ ...getForUser<object>(storageKey), [name]: draft })
    saveForUser(storageKey, Object.fromEntries(drafts.slice(-maxStored)))
  }
  let isSessionOver = false
  function onSessionOver({ token }: { token: string }) {
    if (token !== sessionToken.value) return
    isSessionOver = true
    storeDraft()
  }
  requestEvents.on('sessionOver', onSessionOver)
  // Only on phones: browsers restore pages by themselves.
  const stopListening = onPhone
    ? onForeground(isFront => void (isFront ? isSessionOver || takeDraft() : storeDraft()))
    : () => {}
  onBeforeUnmount(() => {
    requestEvents.off('sessionOver', onSessionOver)
    stopListening()
    // Saved or discarded input needs no draft. After an expired session it stays, since taking it needs a session.
    takeDraft()
  })
  return {
    restored: takeDraft(),
    /** Call this after saving: a draft that was stored in the background is outdated. */
    renew() {
      if (!onPhone || isForeground()) return
      takeDraft()
      storeDraft()
    },
  }
}
