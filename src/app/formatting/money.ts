/** Amount in yuan. Values that aren't numbers, such as empty fields, count as 0. */
type Amount = number | string | null | undefined

/** Rounds half up, also if the computer stores a little less than the half: 1.005 yuan are 101 cents. */
const cents = (amount: Amount) => Math.round(Number((Number(amount ?? 0) * 100).toPrecision(14))) || 0

export const roundToCents = (amount: Amount) => cents(amount) / 100

/** Rounds each amount before adding, so that the sum matches the amounts on the screen. */
export const sumOfMoney = (amounts: Amount[]) =>
  amounts.reduce<number>((sum, amount) => sum + cents(amount), 0) / 100

/** "12.50" */
export const moneyText = (amount: Amount) => roundToCents(amount).toFixed(2)

/** "￥12.50", or only "￥" for an empty value. */
export const yuan = (amount: Amount) => `￥${(amount ?? '') === '' ? '' : moneyText(amount)}`
