import { expect, it } from 'vitest'
import {
  amountProblem,
  amountsFromAmount,
  amountsFromShare,
  reachedFigures,
  progressTexts,
  targetProgressValue,
} from './amounts'
import { lockedFields, lockedSubtargetFields, reachedStatus, statusByTime, targetActions } from './rules'
import { subtargetTreeFields, levelText, rootTreeFields, progressTotals } from './treeFields'

it.each([
  [100, 45.5, '45.50%', '-54.5'],
  [2000, 3250, '162.50%', '1,250'],
  [100, 100, '100.00%', '0'],
  [0, 5, '0%', '5'],
  [100, 0, '0%', '-100'],
  [0.3, 0.1 + 0.2, '100.00%', '0'],
])('for the amount %d, a progress of %d is %s and differs by %s', (amount, done, proportion, spread) => {
  expect(reachedFigures(amount, done)).toEqual({ proportion, spread })
})

it('formats levels', () => {
  expect(['', '7', '7,9,12'].map(levelText)).toEqual(['1级', '2级', '4级'])
})

const [rmb, usd, percent, pieces] = [1, 2, 5, 6]
const node = (id: string, amountUnit: number, fields = {}) => ({
  ...rootTreeFields(id),
  id,
  amountUnit,
  ...fields,
})

it.each([
  [
    'of the same unit counts there and above',
    node('40', rmb, { countPath: '1,7', parentIdPath: '1,7', rootId: '1' }),
    rmb,
    { nodeType: 1, countPath: '1,7,40', parentIdPath: '1,7,40', rootId: '1' },
  ],
  [
    'of another unit counts as a percentage',
    node('40', percent, { countPath: '1', parentIdPath: '1', rootId: '1' }),
    pieces,
    { nodeType: 2, ratioCountPath: '1,40', ratioTargetAmount: 30, parentIdPath: '1,40', rootId: '1' },
  ],
  [
    'of another money counts nowhere',
    node('40', rmb),
    usd,
    { nodeType: 3, parentIdPath: '40', rootId: '40' },
  ],
])('a subtarget %s', (_, above, amountUnit, place) => {
  expect(subtargetTreeFields(above, { amountUnit, amountProportion: 30 })).toEqual({
    ...rootTreeFields(''),
    parentId: '40',
    ...place,
  })
})

it('adds up the progress of subtargets, with separate amounts and percentages', () => {
  const part = (id: string, done: number, doneRatio = 0, countPath = '', ratioCountPath = '') => ({
    id,
    done,
    doneRatio,
    countPath,
    ratioCountPath,
  })
  const totals = progressTotals([
    part('1', 0.1),
    part('2', 0.2, 0, '1'),
    part('3', 5, 0, '1,2'),
    part('4', 12, 20, '', '1'),
    part('5', -2, 0, '4'),
  ])
  expect([...totals.values()].map(total => Object.values(total))).toEqual([
    [5.3, 20],
    [5.2, 0],
    [5, 0],
    [10, 20],
    [-2, 0],
  ])
})

it.each([
  [rmb, 30, 12, 30, 0],
  [percent, 30, 12, 42, 0],
  [percent, 90, 10, 100, 3],
  [rmb, 120, 0, 120, 4],
])(
  'with unit %d, an amount of %d and a percentage of %d are a progress of %d, status %d',
  (amountUnit, amount, ratio, value, status) => {
    const target = { amountUnit, totalFinishAmount: amount, totalFinishRatioAmount: ratio }
    expect(targetProgressValue(target)).toBe(value)
    expect(reachedStatus({ ...target, targetAmount: 100, sprintAmount: 120 })).toBe(status)
  },
)

it.each([
  ['money', { amountUnit: rmb }, '30(RMB) / 15%', ''],
  ['money of a target of 0', { amountUnit: rmb, targetAmount: 0 }, '30(RMB) / 0%', ''],
  ['pieces', { amountUnit: pieces }, '42(PCS)', ''],
  ['pieces that count above as a percentage', { amountUnit: pieces, nodeType: 2 }, '30(PCS)', '12%'],
  ['money that counts so', { amountUnit: rmb, nodeType: 2 }, '30(RMB) / 15%', '12%'],
] as const)('formats progress in %s', (_, fields, progress, ratio) => {
  const target = { targetAmount: 200, totalFinishAmount: 30, totalFinishRatioAmount: 12, ...fields }
  expect(progressTexts(target)).toEqual({ progress, ratio })
})

it('does not reach a target of 0 without progress', () => {
  const target = { amountUnit: rmb, totalFinishAmount: 0, totalFinishRatioAmount: 0 }
  expect(reachedStatus({ ...target, targetAmount: 0, sprintAmount: 1 })).toBe(0)
})

it.each([
  ['2025-03-02 23:59:59', 1],
  ['2025-03-03 00:00:00', 2],
  ['2025-03-05 23:59:59', 2],
  ['2025-03-06 00:00:00', 5],
])('at %s, the status is %d', (now, status) => {
  expect(statusByTime({ startTime: '2025-03-03 00:00:00', endTime: '2025-03-05 23:59:59' }, now)).toBe(status)
})

it.each([
  ['head', 2, '编辑 进度更新'],
  ['creator', 2, '编辑'],
  ['other', 1, '取消'],
  ['head', 1, '编辑 进度更新 取消'],
  ['head', 6, ''],
])('allows the %s of a target with status %d: %s', (userId, status, actions) => {
  expect(targetActions({ status, headUserId: 'head', createUserId: 'creator' }, userId).join(' ')).toBe(
    actions,
  )
})

it.each([
  ['a root to come', { parentId: '', status: 1 }, [2], []],
  ['a root underway over parts to come', { parentId: '', status: 2 }, [1, 6], ['isNeedCheck']],
  ['a root underway', { parentId: '', status: 2 }, [1, 2], ['isNeedCheck', 'targetAmount']],
  ['a part', { parentId: '1', status: 1 }, [], ['isNeedCheck', 'title', 'headUserId']],
] as const)('locks fields of %s', (_, target, parts, locked) => {
  const fields = lockedFields(
    target,
    parts.map(status => ({ status })),
  )
  const asked = ['isNeedCheck', 'targetAmount', 'title', 'headUserId'] as const
  expect(asked.filter(field => fields.has(field))).toEqual(locked)
})

it('locks the amounts of a subtarget that has started', () => {
  const isLocked = (part: object) => lockedSubtargetFields(part).has('sprintAmount')
  expect([{ targetPlanId: '1', status: 2 }, { targetPlanId: '1', status: 1 }, {}].map(isLocked)).toEqual([
    true,
    false,
    false,
  ])
})

it.each([
  ['0', '1', '2', ''],
  ['', '1', '2', '请输入保底目标'],
  ['-1', '1', '2', '不能小于0'],
  ['10', '10', '20', '冲刺目标必须大于保底目标'],
  ['9', '10', '10', '挑战目标必须大于冲刺目标'],
])('checks the amounts %s, %s and %s: "%s"', (targetAmount, sprintAmount, dareAmount, problem) => {
  const form = { targetAmount, sprintAmount, dareAmount }
  const keys = ['targetAmount', 'sprintAmount', 'dareAmount'] as const
  expect(keys.map(key => amountProblem(form, key)).find(Boolean) ?? '').toBe(problem)
})

const millions = { targetAmount: '10000000', sprintAmount: '12000000', dareAmount: '15000000' }
const total = { targetAmount: '1000', sprintAmount: '1200', dareAmount: '1500' }
it.each([
  ['an amount', amountsFromAmount('600', 'sprintAmount', total), ['50.00', '500.00', '600', '750.00']],
  [
    'an odd amount',
    amountsFromAmount('1234567', 'targetAmount', millions),
    ['12.35', '1234567', '1481480.40', '1851850.50'],
  ],
  ['a share', amountsFromShare('10', total), ['10', '100.00', '120.00', '150.00']],
  ['no share', amountsFromShare('', total), ['', '', '', '']],
  ['an amount that was cleared', amountsFromAmount('', 'sprintAmount', total), ['', '', '', '']],
  ['an amount of 0', amountsFromAmount('0', 'targetAmount', total), []],
  ['an amount of nothing', amountsFromAmount('600', 'sprintAmount', { ...total, sprintAmount: '' }), []],
])('converts %s', (_, converted, amounts) => {
  expect(Object.values(converted)).toEqual(amounts)
})
