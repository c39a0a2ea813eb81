/** Checks for sign-in and registration, used by app and server. */

/** 11 digits, starting with 13 to 19. */
export const isPhoneNumber = (text: string) => /^1[3-9]\d{9}$/.test(text)

/** Removes blanks, invisible characters and "+86" from copied numbers. */
export const normalizePhoneNumber = (text: string) => text.replace(/\D/g, '').replace(/^86(?=1\d{10}$)/, '')

export const isAccountName = (text: string) => /^[A-Za-z0-9]{6,16}$/.test(text)

/** 6 to 18 characters of at least three kinds: digits, small letters, capitals and others. */
export function isStrongPassword(text: string) {
  const kinds = [/\d/, /[a-z]/, /[A-Z]/, /[^A-Za-z0-9]/]
  return text.length >= 6 && text.length <= 18 && kinds.filter(kind => kind.test(text)).length >= 3
}
