import { onScopeDispose } from 'vue'
import { closeOrGoBack, onBack, usePage } from '@/app/navigation/pageStack'
import { ask } from './dialogs/ask'

/** Asks whether the user gives up what they have written. */
export const askToLeave = (isSaving = false) =>
  isSaving
    ? ask('正在保存，现在离开将看不到保存结果', { yes: '离开', no: '等待' })
    : ask('离开后，修改的内容不会保留', { yes: '离开', no: '继续编辑' })

/**
 * Asks before the user goes back from the calling component's page and loses what was written. Yields the same
 * question for other ways out.
 */
export function useConfirmLeave(changed: () => boolean, isSaving = () => false) {
  let givenUp = false
  async function confirmLeave() {
    if (givenUp || !changed()) return true
    givenUp = await askToLeave(isSaving())
    return givenUp
  }
  onBack(() => {
    if (givenUp || !changed()) return false
    void confirmLeave().then(may => (may ? closeOrGoBack() : undefined))
    return true
  })
  const forms = usePage()?.forms
  forms?.add(confirmLeave)
  onScopeDispose(() => forms?.delete(confirmLeave))
  return confirmLeave
}

/** Asks for all forms on the calling component's page, before another tab takes their place. */
export function useConfirmLeaveAll() {
  const page = usePage()
  return async () => {
    for (const confirmLeave of page?.forms ?? []) if (!(await confirmLeave())) return false
    return true
  }
}
