/** The enter key of a phone's keyboard ends a field, not the form: the keyboard goes. */
export function endField(event: Event) {
  if (!(event.target instanceof HTMLInputElement)) return
  event.preventDefault()
  event.target.blur()
}
