import { onScopeDispose } from 'vue'
import { closeOrGoBack, onBack, usePage } from '@/app/navigation/pageStack'
import { ask } from './dialogs/ask'

/** Asks whether to lose the changes or, during saving, to leave without seeing the result. */
export const askToLeave = (isSaving = false) =>
  isSaving
    ? ask('正在保存，现在离开将看不到保存结果', { yes: '离开', no: '等待' })
    : ask('离开后，修改的内容不会保留', { yes: '离开', no: '继续编辑' })

/**
 * Asks before the user goes back and loses changes. Returns a function that asks the same for other ways to leave the
 * page. `changes` returns something falsy if there are none.
 */
export function useConfirmLeave(changes: () => unknown, isSaving = () => false) {
  /** The changes that the user has agreed to lose, as JSON. The page may stay open and get more. */
  let discarded: string | undefined
  const canLeave = () => !changes() || JSON.stringify(changes()) === discarded
  async function confirmLeave() {
    if (canLeave()) return true
    const hasConfirmed = await askToLeave(isSaving())
    if (hasConfirmed) discarded = JSON.stringify(changes())
    return hasConfirmed
  }
  onBack(() => {
    if (canLeave()) return false
    void confirmLeave().then(may => (may ? closeOrGoBack() : undefined))
    return true
  })
  const forms = usePage()?.leaveChecks
  forms?.add(confirmLeave)
  onScopeDispose(() => forms?.delete(confirmLeave))
  return confirmLeave
}

/** Returns a function that asks about all forms on the page, before another tab replaces them. */
export function useConfirmLeaveAll() {
  const page = usePage()
  return async () => {
    for (const confirmLeave of page?.leaveChecks ?? []) if (!(await confirmLeave())) return false
    return true
  }
}
