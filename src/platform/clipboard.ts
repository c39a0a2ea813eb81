import { Clipboard } from '@capacitor/clipboard'
import { onPhone } from './system'

/** Puts a text on the clipboard. Browsers of iPhones take it only at once after a tap. */
export const copyText = async (text: string) =>
  onPhone ? Clipboard.write({ string: text }) : navigator.clipboard.writeText(text)
