import { toast } from '@/app/toasts'
import { askText } from '@/components/dialogs/ask'

/** Adds "https://" or "mailto:" to an address that the user has typed. `undefined` if it isn't valid. */
export function toWebAddress(text: string) {
  const typed = text.trim()
  if (/^(mailto:\S+@\S+|tel:[\d+*#-]+)$/i.test(typed)) return typed
  if (/^[^\s@/:]+@[^\s@/:]+\.[^\s@/:]+$/.test(typed)) return `mailto:${typed}`
  const address = /^https?:/i.test(typed) ? typed : `https://${typed}`
  if (/\s/.test(typed)) return
  try {
    const { hostname, username } = new URL(address)
    return hostname.includes('.') && !username && !hostname.endsWith('.') ? address : undefined
  } catch {
    return undefined
  }
}

/** Asks for an address until it is valid or empty. `undefined` if the user cancels. */
export async function askAddress(title: string, current = '') {
  const completed = (text: string) => (text === current ? text : toWebAddress(text))
  const text = await askText(title, current, {
    run: text => !text.trim() || completed(text) !== undefined || toast('请输入正确的网址'),
  })
  return text === undefined ? undefined : (completed(text) ?? '')
}
