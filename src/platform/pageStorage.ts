/**
 * What pages leave for the time after a reload, which phone browsers do by themselves. It lies by the page's place in
 * the history, for this window alone, and goes with the page or the session.
 */
const keyOf = (place: Place) => `page ${place}`

/** "app": what belongs to no page. */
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
