import { shallowRef, watchEffect } from 'vue'

/**
 * The SMS code proves the number it was sent to, no other: its id stands in the form for as long as that number does.
 * Yields what takes a sent code.
 */
export function useSentCode(number: () => string, setId: (uuid: string) => void) {
  const sent = shallowRef({ to: '', uuid: '' })
  watchEffect(() => setId(number() === sent.value.to ? sent.value.uuid : ''))
  return (uuid: string, to: string) => (sent.value = { to, uuid })
}
