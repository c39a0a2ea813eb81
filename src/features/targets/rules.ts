import type { TargetPlanV2 } from '@/api/records/targets'
import { timeToDate, transformDay } from '@/app/dates'
import { foramtDict, looselyEqual } from '@/app/values'

/** What phone and server share: units, states, the fields of a tree, sums, and who may do what. */

interface State {
  value: number | ''
  label: string
}
/** The first one is for filters. */
export const targetStatusList: State[] = [
  { value: '', label: '全部' },
  { value: 1, label: '未开始' },
  { value: 2, label: '执行中' },
  { value: 3, label: '已达标' },
  { value: 4, label: '超额达标' },
  { value: 5, label: '未达标' },
  { value: 6, label: '取消' },
]
/** Of the states above, and of those of progress. */
const colors = ['#5AC4B2', '#5F9EFF', '#9FCEFF', '#AE9FFF', '#FF9F9F', '#FFD29F']
export const targetExecuteStatusList: State[] = [
  { value: '', label: '全部' },
  { value: 1, label: '待审核' },
  { value: 2, label: '已通过' },
  { value: 3, label: '驳回' },
]
/** How a target, or progress with the other list, stands. */
export const chipOf = ({ status }: { status: number }, list = targetStatusList) => ({
  label: foramtDict(list, status),
  color: colors[status - 1],
})

const percent = 5
export const amountUnitList = ['RMB', 'USD', 'EUR', 'JPY', '%', 'PCS'].map((label, index) => ({
  value: index + 1,
  label,
}))
export const unitName = (unit?: number) => foramtDict(amountUnitList, unit)
export const isMoney = (unit: number) => unit < percent

/** "1,234.5", or 5000 as "0.50万". A text stays as it is. */
export function numberToLocaleString(value?: number | string | null, inTenThousands = false) {
  if (inTenThousands && value) return `${(Number(value) / 10_000).toFixed(2)}万`
  return typeof value === 'number' ? value.toLocaleString('zh-CN') : (value ?? '')
}

/** "1,234.5(RMB)" */
export const amountText = (value: number | '' | undefined, unit: number) =>
  `${numberToLocaleString(value || 0)}(${unitName(unit)})`

/** What was done of an amount, in percent with two decimals; nothing of an amount of 0. */
export function proportionOf(done: number, amount: number) {
  const ratio = (done / amount) * 100
  return Number.isFinite(ratio) ? Number(ratio.toFixed(2)) : ''
}

/** Computers add 0.1 and 0.2 to a little more than 0.3. */
const tidy = (sum: number) => Number(sum.toFixed(6))
export const sumOf = (amounts: number[]) => tidy(amounts.reduce((sum, amount) => sum + amount, 0))

/** How far an amount is reached, and what is missing (below 0) or was done beyond it. */
export function numberCalculate(amount: number, done: number) {
  const ratio = (done / amount) * 100
  return {
    proportion: Number.isFinite(ratio) && ratio > 0 ? `${ratio.toFixed(2)}%` : '0%',
    spread: numberToLocaleString(tidy(done - amount)),
  }
}

const idsOf = (path: string) => path.split(',').filter(Boolean)
/** "1级" for the root of a tree. */
export const parentIdPathLevel = (path: string) => `${idsOf(path).length + 1}级`
export const isBelow = ({ parentIdPath }: Pick<TargetPlanV2, 'parentIdPath'>, id: string) =>
  idsOf(parentIdPath).includes(id)

type Progress = Pick<TargetPlanV2, 'amountUnit' | 'totalFinishAmount' | 'totalFinishRatioAmount'>
/** What counts as reached: in percent both sums do. */
export const targetProgressValue = ({ amountUnit, totalFinishAmount, totalFinishRatioAmount }: Progress) =>
  amountUnit === percent ? sumOf([totalFinishAmount, totalFinishRatioAmount]) : totalFinishAmount

/** 4 exceeded or 3 reached, whatever the date; 0 while that is open. */
export function reachedStatus(target: Progress & Pick<TargetPlanV2, 'targetAmount' | 'sprintAmount'>) {
  const progress = targetProgressValue(target)
  if (progress >= target.sprintAmount) return 4
  return progress > 0 && progress >= target.targetAmount ? 3 : 0
}

/** Before its start, underway, or past its end. `now` is a text as the times are. */
export function statusByTime(
  { startTime, endTime }: Pick<TargetPlanV2, 'startTime' | 'endTime'>,
  now: string,
) {
  if (now < startTime) return 1
  return now > endTime ? 5 : 2
}

/** How long it is until a target begins or ends, or since it has ended. */
export function timeLeft({ startTime, endTime }: Pick<TargetPlanV2, 'startTime' | 'endTime'>, now: number) {
  const [start, end] = [startTime, endTime].map(time => timeToDate(time)!.getTime())
  if (now < start) return `距开始：${transformDay(start - now)}`
  return end > now ? `距结束：${transformDay(end - now)}` : `已超时：${transformDay(now - end)}`
}

type Shown = Progress & Partial<Pick<TargetPlanV2, 'nodeType'>>
/** What was done. Where a percentage is reported beside the amount, that stands apart. */
export function doneText({ amountUnit, nodeType, totalFinishAmount, totalFinishRatioAmount }: Shown) {
  const counted = isMoney(amountUnit) || nodeType === 2 ? [] : [totalFinishRatioAmount]
  return amountText(sumOf([totalFinishAmount, ...counted]), amountUnit)
}

/** What lists say of the progress, and of the percentage where one counts above. */
export function progressTexts(target: Shown & Pick<TargetPlanV2, 'targetAmount'>) {
  const rate = proportionOf(target.totalFinishAmount, target.targetAmount) || 0
  return {
    progress: doneText(target) + (isMoney(target.amountUnit) ? ` / ${rate}%` : ''),
    ratio: target.nodeType === 2 ? `${target.totalFinishRatioAmount}%` : '',
  }
}

type TreeFields = Pick<
  TargetPlanV2,
  'parentId' | 'rootId' | 'parentIdPath' | 'nodeType' | 'countPath' | 'ratioCountPath' | 'ratioTargetAmount'
>
type Node = TreeFields & Pick<TargetPlanV2, 'targetPlanId' | 'amountUnit'>

export const rootFields = (id: string): TreeFields => ({
  parentId: '',
  rootId: id,
  parentIdPath: '',
  nodeType: '',
  countPath: '',
  ratioCountPath: '',
  ratioTargetAmount: '',
})

/** Where a target stands in its tree, and where its progress counts, by the one above. */
export function deriveSubTargetTreeFields(
  parent: Node,
  { amountUnit, amountProportion }: Pick<TargetPlanV2, 'amountUnit' | 'amountProportion'>,
): TreeFields {
  const with_ = (path: string) => [...idsOf(path), parent.targetPlanId].join()
  const place = {
    ...rootFields(parent.rootId || parent.targetPlanId),
    parentId: parent.targetPlanId,
    parentIdPath: with_(parent.parentIdPath),
  }
  if (amountUnit === parent.amountUnit) return { ...place, nodeType: 1, countPath: with_(parent.countPath) }
  if (parent.amountUnit !== percent) return { ...place, nodeType: 3 }
  return {
    ...place,
    nodeType: 2,
    ratioCountPath: with_(parent.ratioCountPath || parent.countPath),
    ratioTargetAmount: amountProportion,
  }
}

/** A target of a tree with what was done on itself. */
type Counted = Pick<TargetPlanV2, 'targetPlanId' | 'countPath' | 'ratioCountPath'> & {
  done: number
  doneRatio: number
}

/** What each target of a tree has reached, with what counts there from below. */
export function totalsOf(tree: Counted[]) {
  const totals = new Map(tree.map(({ targetPlanId }) => [targetPlanId, { amounts: [0], ratios: [0] }]))
  for (const { targetPlanId, countPath, ratioCountPath, done, doneRatio } of tree) {
    for (const id of [targetPlanId, ...idsOf(countPath)]) totals.get(id)?.amounts.push(done)
    for (const id of [targetPlanId, ...idsOf(ratioCountPath)]) totals.get(id)?.ratios.push(doneRatio)
  }
  return new Map(
    [...totals].map(([id, { amounts, ratios }]) => [
      id,
      { totalFinishAmount: sumOf(amounts), totalFinishRatioAmount: sumOf(ratios) },
    ]),
  )
}

export type TargetAction = '编辑' | '进度更新' | '取消'

/** What someone who sees a target may do with it, in the order of the buttons. */
export function targetActions(
  { status, headUserId, createUserId }: Pick<TargetPlanV2, 'status' | 'headUserId' | 'createUserId'>,
  userId: string,
): TargetAction[] {
  const isHead = looselyEqual(headUserId, userId)
  const isCancelled = status === 6
  const actions: [TargetAction, boolean][] = [
    ['编辑', !isCancelled && (isHead || looselyEqual(createUserId, userId))],
    ['进度更新', !isCancelled && isHead],
    ['取消', status === 1],
  ]
  return actions.filter(([, allowed]) => allowed).map(([name]) => name)
}

/** The fields that people fill in. */
export type TargetField =
  | 'title'
  | 'targetAmount'
  | 'targetAmountNote'
  | 'sprintAmount'
  | 'sprintAmountNote'
  | 'dareAmount'
  | 'dareAmountNote'
  | 'amountUnit'
  | 'amountProportion'
  | 'headUserId'
  | 'startTime'
  | 'endTime'
  | 'content'
  | 'annex'
  | 'createSubtarget'
  | 'isNeedCheck'

const amounts: TargetField[] = ['targetAmount', 'sprintAmount', 'dareAmount', 'amountUnit']
/** What whoever has broken a target down says of its parts. */
const given: TargetField[] = [
  ...(['title', 'headUserId', 'content', 'annex', 'startTime', 'endTime'] as const),
  ...(['targetAmountNote', 'sprintAmountNote', 'dareAmountNote'] as const),
]

/** A target has begun: neither is it still to come nor cancelled. One that was just added has no state. */
const hasBegun = ({ status }: { status?: number }) => status !== 1 && status !== 6

/** What can't be changed in the form of a target that was saved before. */
export function lockedFields(
  target: Pick<TargetPlanV2, 'parentId' | 'status'>,
  subTargets: { status?: number }[],
): ReadonlySet<TargetField> {
  return new Set<TargetField>([
    ...(target.parentId ? given : []),
    ...(hasBegun(target) && subTargets.some(hasBegun) ? amounts : []),
    ...(target.parentId || target.status !== 1 ? (['createSubtarget', 'isNeedCheck'] as const) : []),
  ])
}

/** What can't be changed of a part in the form of the target above. */
export const lockedSubFields = ({ targetPlanId, status }: { targetPlanId?: string; status?: number }) =>
  new Set<TargetField>(
    targetPlanId && hasBegun({ status }) ? [...amounts, 'amountProportion', 'createSubtarget'] : [],
  )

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

/** The same when one of the part's amounts was typed; nothing where that tells no share, as with 0. */
export function amountsByOne(amount: string, key: AmountKey, total: Amounts<string | number>) {
  const share = (Number(amount) / Number(total[key])) * 100
  if (amount && !(Number.isFinite(share) && share)) return {}
  return amountsOfShare(shown(share), total)
}

/** What the notice of a target says behind its title, by the notice's `type`. */
export const targetSteps: Record<number, string | undefined> = {
  1: '待你查看！',
  2: '进度已更新，待你审核！',
  3: '已驳回，请重新上传！',
}
