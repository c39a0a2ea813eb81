import { toast } from '@/app/toasts'
import { askText } from '@/components/dialogs/ask'

/** What a user typed as an address of the web, of a mail or a phone, made complete; nothing when it is none. */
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

/** Asks for an address until it is one. The empty text takes it away; nothing when the user cancels. */
export async function askAddress(title: string, current = '') {
  const completed = (text: string) => (text === current ? text : toWebAddress(text))
  const text = await askText(title, current, {
    run: text => !text.trim() || completed(text) !== undefined || toast('请输入正确的网址'),
  })
  return text === undefined ? undefined : (completed(text) ?? '')
}
