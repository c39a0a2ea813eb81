/** The enter key of a phone's keyboard ends a field, not the form: the keyboard goes. */
export function endField(event: Event) {
  if (!(event.target instanceof HTMLInputElement)) return
  event.preventDefault()
  event.target.blur()
}

/** iPhones leave the keyboard open when a button is tapped: what follows a field when it ends would come too late. */
export function endOpenField() {
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
}
