import { nextTick, useTemplateRef } from 'vue'

/** For the form with `ref="form"`: brings the first field that is not right into sight. */
export function useFirstProblem() {
  const form = useTemplateRef<{ $el: HTMLElement }>('form')
  return async function showFirstProblem() {
    await nextTick()
    const field = form.value?.$el.querySelector('.van-field:has(.van-field__error-message)')
    field?.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
  }
}
