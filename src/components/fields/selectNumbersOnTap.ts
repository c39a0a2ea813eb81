/**
 * Selects a number at the first tap if the user hasn't typed it: typing 25 in front of a 1 would give 251. On `click`
 * and not on `focus`, because WebKit places the cursor after the focus event.
 */
export function selectNumbersOnTap() {
  const knownValues = new WeakMap<HTMLInputElement, string>()
  const trackValue = ({ type, target }: Event) => {
    if (!(target instanceof HTMLInputElement && ['decimal', 'numeric'].includes(target.inputMode))) return
    if (type === 'click' && knownValues.get(target) !== target.value) target.select()
    knownValues.set(target, target.value)
  }
  for (const type of ['click', 'input', 'focusout']) document.addEventListener(type, trackValue)
}
