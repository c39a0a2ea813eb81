import { Clipboard } from '@capacitor/clipboard'

/** Puts a text on the clipboard. */
export const copyText = (text: string) => Clipboard.write({ string: text })
