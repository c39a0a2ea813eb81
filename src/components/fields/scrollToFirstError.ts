import { nextTick, useTemplateRef } from 'vue'

/** For the form, or the element around several, with `ref="form"`: brings the first field that is not right into sight. */
export function useScrollToFirstError() {
  const form = useTemplateRef<{ $el: HTMLElement } | HTMLElement>('form')
  return async function scrollToFirstError() {
    await nextTick()
    const area = form.value && ('$el' in form.value ? form.value.$el : form.value)
    const message = area?.querySelector('.van-field__error-message')
    message?.closest('.van-field')?.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
    // Has screen readers announce it.
    message?.setAttribute('role', 'alert')
  }
}
