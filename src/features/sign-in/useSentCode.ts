import { shallowRef, watchEffect } from 'vue'

/**
 * An SMS code is only valid for one number: `setId` gets the id of the last code, or an empty text while the form
 * contains another number. Returns a function to call for each sent code.
 */
export function useSentCode(number: () => string, setId: (uuid: string) => void) {
  const lastCode = shallowRef({ to: '', uuid: '' })
  watchEffect(() => setId(number() === lastCode.value.to ? lastCode.value.uuid : ''))
  return (uuid: string, to: string) => (lastCode.value = { to, uuid })
}
