/** The enter key of a phone's keyboard ends a field, not the form: the keyboard goes. */
export function blurOnEnter(event: Event) {
  if (!(event.target instanceof HTMLInputElement)) return
  event.preventDefault()
  event.target.blur()
}

/** iPhones leave the keyboard open when a button is tapped: what follows a field when it ends would come too late. */
export function blurFocusedInput() {
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
}

/**
 * Commits the word that an input method is still composing when something is tapped: `v-model` waits for its end, which
 * comes too late on iPhones. Search fields do so only for their own buttons: new results would replace the tapped one.
 */
export function commitCompositionOnTap() {
  const commit = ({ target }: Event) => {
    const field = document.activeElement as (Element & { composing?: boolean }) | null
    const search = field?.closest('.van-search')
    if (!field?.composing || field === target || (search && !search.contains(target as Node))) return
    field.dispatchEvent(new Event('change'))
  }
  document.addEventListener('click', commit, true)
}

/**
 * For `mousedown` on rows that a search filters: the search waits while one is tapped. A field that loses the focus ends
 * its composition, and the rows change under the finger.
 */
export function holdSearch(event: Event) {
  const field = document.activeElement as (Element & { composing?: boolean }) | null
  if (field?.composing && field.closest('.van-search')) event.preventDefault()
}
