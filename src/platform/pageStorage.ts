/**
 * Storage key for the state of a page, which survives reloads by phone browsers. `place` is the page's index in the
 * browser history. The state is deleted when the page is closed or the session ends.
 */
const keyOf = (place: Place) => `page ${place}`

/** "app" is for values that belong to no page. */
type Place = number | 'app'

export function getPageValues(place: Place): Record<string, unknown> {
  try {
    return JSON.parse(sessionStorage.getItem(keyOf(place)) ?? '{}') as Record<string, unknown>
  } catch {
    return {}
  }
}

export function savePageValue(place: Place, name: string, value: unknown) {
  try {
    sessionStorage.setItem(keyOf(place), JSON.stringify({ ...getPageValues(place), [name]: value }))
  } catch (error) {
    console.error(`${name}存储失败`, error)
  }
}

export const clearPageValues = (place: number) => sessionStorage.removeItem(keyOf(place))

export const clearAllPageValues = () => sessionStorage.clear()
