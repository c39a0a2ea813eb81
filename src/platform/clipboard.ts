import { Clipboard } from '@capacitor/clipboard'
import { onPhone } from './system'

/** Browsers on iPhones only allow this right after a tap. */
export const copyText = async (text: string) =>
  onPhone ? Clipboard.write({ string: text }) : navigator.clipboard.writeText(text)
