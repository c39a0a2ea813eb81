/** Amounts of money, in yuan. What is no number yet, as in a form, counts as nothing. */
type Amount = number | string | null | undefined

/** Halves go up, also those that a computer keeps as a little less: 1.005 is 101 cents. */
const cents = (amount: Amount) => Math.round(Number((Number(amount ?? 0) * 100).toPrecision(14))) || 0

/** The amount in whole cents: 1.005 becomes 1.01. */
export const roundToCents = (amount: Amount) => cents(amount) / 100

/** Each amount counts in whole cents, as it stands on its line. */
export const sumOfMoney = (amounts: Amount[]) =>
  amounts.reduce<number>((sum, amount) => sum + cents(amount), 0) / 100

/** "12.50" */
export const moneyText = (amount: Amount) => roundToCents(amount).toFixed(2)

/** "￥12.50". What is empty stays empty. */
export const yuan = (amount: Amount) => `￥${(amount ?? '') === '' ? '' : moneyText(amount)}`
