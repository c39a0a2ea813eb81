const digits = '零一二三四五六七八九十'

/** Writes an integer in Chinese, above 99 in digits. */
export function toChineseNumber(number: number) {
  if (number > 99) return String(number)
  if (number <= 10) return digits[number]
  const [tens, ones] = [Math.floor(number / 10), number % 10]
  return `${tens > 1 ? digits[tens] : ''}十${ones ? digits[ones] : ''}`
}
