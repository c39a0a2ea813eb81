/** What the sign-in and registration forms ask of a text. The server asks the same. */

/** Eleven digits that begin with 13 to 19. */
export const isPhoneNumber = (text: string) => /^1[3-9]\d{9}$/.test(text)

/** Numbers copied from a phone's contacts contain blanks, invisible characters or "+86". */
export const normalizePhoneNumber = (text: string) => text.replace(/\D/g, '').replace(/^86(?=1\d{10}$)/, '')

export const isAccountName = (text: string) => /^[A-Za-z0-9]{6,16}$/.test(text)

/** 6 to 18 characters of at least three kinds: digits, small letters, capitals and anything else. */
export function isStrongPassword(text: string) {
  const kinds = [/\d/, /[a-z]/, /[A-Z]/, /[^A-Za-z0-9]/]
  return text.length >= 6 && text.length <= 18 && kinds.filter(kind => kind.test(text)).length >= 3
}
