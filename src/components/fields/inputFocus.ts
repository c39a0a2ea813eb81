/** For the enter key: closes the phone's keyboard instead of submitting the form. */
export function blurOnEnter(event: Event) {
  if (!(event.target instanceof HTMLInputElement)) return
  event.preventDefault()
  event.target.blur()
}

/** Closes the keyboard. iPhones keep it open when a button is tapped: changes on `blur` would come too late. */
export function blurFocusedInput() {
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
}

/**
 * Commits the word that an input method is still composing when the user taps something: `v-model` waits for the end
 * of the composition, which comes too late on iPhones. For a search field, only taps on its own buttons count:
 * otherwise new results would replace the tapped one.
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
 * For `mousedown` on search results. Keeps the focus: otherwise the input method would commit a half-typed word, and
 * the results would change under the finger.
 */
export function holdSearch(event: Event) {
  const field = document.activeElement as (Element & { composing?: boolean }) | null
  if (field?.composing && field.closest('.van-search')) event.preventDefault()
}
