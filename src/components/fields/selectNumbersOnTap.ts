/**
 * A number that the user has not typed is selected at the first tap: "25" typed before a 1 would become 251. It is done
 * with the click, since WebKit places the cursor after the focus.
 */
export function selectNumbersOnTap() {
  const known = new WeakMap<HTMLInputElement, string>()
  const follow = ({ type, target }: Event) => {
    if (!(target instanceof HTMLInputElement && ['decimal', 'numeric'].includes(target.inputMode))) return
    if (type === 'click' && known.get(target) !== target.value) target.select()
    known.set(target, target.value)
  }
  for (const type of ['click', 'input', 'focusout']) document.addEventListener(type, follow)
}
