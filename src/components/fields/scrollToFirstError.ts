import { nextTick, useTemplateRef } from 'vue'

/**
 * Returns a function that scrolls to the first invalid field. It needs `ref="form"` on the form, or on an element
 * around several forms.
 */
export function useScrollToFirstError() {
  const form = useTemplateRef<{ $el: HTMLElement } | HTMLElement>('form')
  return async function scrollToFirstError() {
    await nextTick()
    const formElement = form.value && ('$el' in form.value ? form.value.$el : form.value)
    const message = formElement?.querySelector('.van-field__error-message')
    message?.closest('.van-field')?.scrollIntoView({ behavior: 'smooth', block: 'nearest' })
    // Makes screen readers announce the message.
    message?.setAttribute('role', 'alert')
  }
}
