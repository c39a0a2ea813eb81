import type { TargetPlanV2 } from '@/api/records/targets'
import { labelOf } from '@/app/formatting/values'

/** Amounts and what was done of them, for phone and server. */

export const percentUnit = 5
export const amountUnitList = ['RMB', 'USD', 'EUR', 'JPY', '%', 'PCS'].map((label, index) => ({
  value: index + 1,
  label,
}))
export const unitName = (unit?: number) => labelOf(amountUnitList, unit)
const isMoney = (unit: number) => unit < percentUnit

/** "1,234.5" */
export const numberToLocaleString = (value: number) => value.toLocaleString('zh-CN')

/** "1,234.5(RMB)" */
export const amountText = (value: number | '' | undefined, unit: number) =>
  `${numberToLocaleString(value || 0)}(${unitName(unit)})`

/** What was done of an amount, in percent with two decimals; nothing of an amount of 0. */
export function toPercent(done: number, amount: number) {
  const ratio = (done / amount) * 100
  return Number.isFinite(ratio) ? Number(ratio.toFixed(2)) : ''
}

/** Computers add 0.1 and 0.2 to a little more than 0.3. */
const tidy = (sum: number) => Number(sum.toFixed(6))
export const sumAmounts = (amounts: number[]) => tidy(amounts.reduce((sum, amount) => sum + amount, 0))

/** How far an amount is reached, and what is missing (below 0) or was done beyond it. */
export function reachedFigures(amount: number, done: number) {
  const ratio = (done / amount) * 100
  return {
    proportion: Number.isFinite(ratio) && ratio > 0 ? `${ratio.toFixed(2)}%` : '0%',
    spread: numberToLocaleString(tidy(done - amount)),
  }
}

export type Progress = Pick<TargetPlanV2, 'amountUnit' | 'totalFinishAmount' | 'totalFinishRatioAmount'>
/** What counts as reached: in percent both sums do. */
export const targetProgressValue = ({ amountUnit, totalFinishAmount, totalFinishRatioAmount }: Progress) =>
  amountUnit === percentUnit ? sumAmounts([totalFinishAmount, totalFinishRatioAmount]) : totalFinishAmount

type Shown = Progress & Partial<Pick<TargetPlanV2, 'nodeType'>>
/** What was done. Where a percentage is reported beside the amount, that stands apart. */
export function doneText({ amountUnit, nodeType, totalFinishAmount, totalFinishRatioAmount }: Shown) {
  const counted = isMoney(amountUnit) || nodeType === 2 ? [] : [totalFinishRatioAmount]
  return amountText(sumAmounts([totalFinishAmount, ...counted]), amountUnit)
}

/** What lists say of the progress, and of the percentage where one counts above. */
export function progressTexts(target: Shown & Pick<TargetPlanV2, 'targetAmount'>) {
  const rate = toPercent(target.totalFinishAmount, target.targetAmount) || 0
  return {
    progress: doneText(target) + (isMoney(target.amountUnit) ? ` / ${rate}%` : ''),
    ratio: target.nodeType === 2 ? `${target.totalFinishRatioAmount}%` : '',
  }
}

type Amounts<Amount> = Record<'targetAmount' | 'sprintAmount' | 'dareAmount', Amount>
export type AmountKey = keyof Amounts<unknown>

export const amountKinds = [
  { key: 'targetAmount', note: 'targetAmountNote', name: '保底' },
  { key: 'sprintAmount', note: 'sprintAmountNote', name: '冲刺' },
  { key: 'dareAmount', note: 'dareAmountNote', name: '挑战' },
] as const

/** What is wrong with an amount of a form; nothing when it is right. Each has to be greater than the one before. */
export function amountProblem(form: Amounts<string | number>, key: AmountKey) {
  const index = amountKinds.findIndex(kind => kind.key === key)
  const { name } = amountKinds[index]
  const value = String(form[key]).trim()
  if (!value) return `请输入${name}目标`
  if (Number(value) < 0) return '不能小于0'
  if (!index) return ''
  const below = amountKinds[index - 1]
  return Number(value) > Number(form[below.key]) ? '' : `${name}目标必须大于${below.name}目标`
}

/** With two decimals; nothing for 0 and what is no number. */
const shown = (value: number) => (Number.isFinite(value) && value ? value.toFixed(2) : '')

/** The share of a part, and with it all its amounts. */
export function amountsOfShare(share: string | number, total: Amounts<string | number>) {
  const part = Number(share) || 0
  const amountOf = (key: AmountKey) => shown((Number(total[key]) * part) / 100)
  return {
    amountProportion: part ? String(share) : '',
    targetAmount: amountOf('targetAmount'),
    sprintAmount: amountOf('sprintAmount'),
    dareAmount: amountOf('dareAmount'),
  }
}

/**
 * The same when one of the part's amounts was typed, which stays as it is. The others go by the whole share: reckoned
 * with its two decimals, 1234567 became 1235000. Nothing where the amount tells no share, as with 0.
 */
export function amountsByOne(amount: string, key: AmountKey, total: Amounts<string | number>) {
  const share = (Number(amount) / Number(total[key])) * 100
  if (amount && !(Number.isFinite(share) && share)) return {}
  return { ...amountsOfShare(share, total), amountProportion: shown(share), [key]: amount }
}
