import type { TargetPlanV2 } from '@/api/records/targets'
import { labelOf } from '@/app/formatting/values'

/** Amounts and progress of targets, used by app and server. */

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

/** Share in percent with two decimals. Empty if the amount is 0. */
export function toPercent(done: number, amount: number) {
  const ratio = (done / amount) * 100
  return Number.isFinite(ratio) ? Number(ratio.toFixed(2)) : ''
}

/** Removes rounding errors: 0.1 + 0.2 is a little more than 0.3. */
const roundSum = (sum: number) => Number(sum.toFixed(6))
export const sumAmounts = (amounts: number[]) => roundSum(amounts.reduce((sum, amount) => sum + amount, 0))

/** Returns the reached share, and the difference: negative if something is missing. */
export function reachedFigures(amount: number, done: number) {
  const ratio = (done / amount) * 100
  return {
    proportion: Number.isFinite(ratio) && ratio > 0 ? `${ratio.toFixed(2)}%` : '0%',
    spread: numberToLocaleString(roundSum(done - amount)),
  }
}

export type Progress = Pick<TargetPlanV2, 'amountUnit' | 'totalFinishAmount' | 'totalFinishRatioAmount'>
/** For targets in percent, includes the percentages of subtargets with other units. */
export const targetProgressValue = ({ amountUnit, totalFinishAmount, totalFinishRatioAmount }: Progress) =>
  amountUnit === percentUnit ? sumAmounts([totalFinishAmount, totalFinishRatioAmount]) : totalFinishAmount

type ShownProgress = Progress & Partial<Pick<TargetPlanV2, 'nodeType'>>
/** Formats the progress, without the percentage that the target reports to a parent with another unit. */
export function doneText({ amountUnit, nodeType, totalFinishAmount, totalFinishRatioAmount }: ShownProgress) {
  const counted = isMoney(amountUnit) || nodeType === 2 ? [] : [totalFinishRatioAmount]
  return amountText(sumAmounts([totalFinishAmount, ...counted]), amountUnit)
}

/** Returns the progress and, as `ratio`, the percentage that the target reports to a parent with another unit. */
export function progressTexts(target: ShownProgress & Pick<TargetPlanV2, 'targetAmount'>) {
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

/** Returns why an amount is invalid. The three amounts of a target have to increase. */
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

/** Two decimals. Empty for 0 and invalid numbers. */
const amountInputText = (value: number) => (Number.isFinite(value) && value ? value.toFixed(2) : '')

export function amountsFromShare(share: string | number, total: Amounts<string | number>) {
  const part = Number(share) || 0
  const amountOf = (key: AmountKey) => amountInputText((Number(total[key]) * part) / 100)
  return {
    amountProportion: part ? String(share) : '',
    targetAmount: amountOf('targetAmount'),
    sprintAmount: amountOf('sprintAmount'),
    dareAmount: amountOf('dareAmount'),
  }
}

/**
 * Calculates the share and the other amounts of a subtarget from one amount. The share isn't rounded first: that
 * could turn 1234567 into 1235000. Returns nothing if there is no share, for example with 0.
 */
export function amountsFromAmount(amount: string, key: AmountKey, total: Amounts<string | number>) {
  const share = (Number(amount) / Number(total[key])) * 100
  if (amount && !(Number.isFinite(share) && share)) return {}
  return { ...amountsFromShare(share, total), amountProportion: amountInputText(share), [key]: amount }
}
