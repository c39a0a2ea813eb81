import { expect, it } from 'vitest'
import {
  askedOf,
  auditPeople,
  decide,
  newlyAsked,
  newRound,
  replaceAuditor,
  stateOf,
  type Audit,
} from './audit'

const begin = (rule: Audit['rule'], auditors = ['林', '陈', '赵']) =>
  newRound({ rule, auditors, copies: ['孙'] })

/** "林+ 陈-": 林 passes, then 陈 rejects. */
const after = (audit: Audit, decisions: string) =>
  decisions
    .split(' ')
    .filter(Boolean)
    .reduce((now, [auditor, sign]) => {
      const decision = sign === '+' ? 'passed' : 'rejected'
      return decide(now, auditor, { round: audit.round, decision, remark: '金额不对' })
    }, audit)

it.each([
  ['in turn', '', 'waiting', '林'],
  ['in turn', '林+', 'underway', '陈'],
  ['in turn', '林+ 陈+ 赵+', 'passed', ''],
  ['in turn', '林+ 陈-', 'rejected', ''],
  ['all', '', 'waiting', '林陈赵'],
  ['all', '赵+', 'underway', '林陈'],
  ['all', '赵+ 林+ 陈+', 'passed', ''],
  ['all', '赵+ 林-', 'rejected', ''],
  ['one', '', 'waiting', '林陈赵'],
  ['one', '陈+', 'passed', ''],
  ['one', '陈-', 'rejected', ''],
] as const)('%s, after "%s": %s, asks "%s"', (rule, decisions, state, asked) => {
  const audit = after(begin(rule), decisions)
  expect(stateOf(audit)).toBe(state)
  expect(askedOf(audit).join('')).toBe(asked)
})

it.each([
  ['whose turn is to come', 'in turn', '', '陈+', '当前无需您审核'],
  ['who is no auditor', 'all', '', '孙+', '当前无需您审核'],
  ['who comes too late', 'one', '林+', '陈-', '当前无需您审核'],
  ['who changes their mind', 'all', '林+', '林-', '当前无需您审核'],
] as const)('refuses someone %s', (_, rule, before, decision, refusal) => {
  const audit = after(begin(rule), before)
  expect(() => after(audit, decision)).toThrow(refusal)
})

it('refuses a rejection without a reason, and takes a decision that arrives twice', () => {
  const audit = begin('in turn')
  expect(() => decide(audit, '林', { round: 1, decision: 'rejected', remark: ' ' })).toThrow('请输入原因')
  const passed = after(audit, '林+')
  expect(after(passed, '林+')).toBe(passed)
  const changed = { round: 1, decision: 'passed', remark: '下次附上合同' } as const
  expect(() => decide(passed, '林', changed)).toThrow('刚才已提交成功')
})

it('asks all anew after a save, and refuses what was decided on the former state', () => {
  const former = after(begin('all'), '林+')
  const saved = newRound({ rule: 'all', auditors: ['林', '陈', '林'] }, former)
  expect(newlyAsked(saved, former)).toEqual(['林', '陈'])
  expect(() => decide(saved, '陈', { round: former.round, decision: 'passed' })).toThrow('内容已有变化')
  expect(stateOf(newRound({ rule: 'all', auditors: [] }, saved))).toBe('none')
})

it.each([
  ['in turn', '', '林', '周', '周', '周'],
  ['in turn', '', '陈', '周', '林', ''],
  ['in turn', '', '林', '赵', '陈', '陈'],
  ['in turn', '林+', '林', '周', '陈', ''],
  ['all', '林+ 陈+', '赵', '林', '', ''],
  ['all', '林+', '赵', undefined, '陈', ''],
  ['one', '林+', '赵', '周', '', ''],
] as const)(
  '%s, after "%s", %s leaves to %s: asks "%s", tells "%s"',
  (rule, decisions, leaver, successor, asked, told) => {
    const former = after(begin(rule), decisions)
    const audit = replaceAuditor(former, leaver, successor)
    expect(askedOf(audit).join('')).toBe(asked)
    expect(newlyAsked(audit, former).join('')).toBe(told)
  },
)

it('lists the record for those who are asked, have decided or get a copy', () => {
  expect(auditPeople(after(begin('in turn'), '林+'))).toEqual([
    { person: '林', role: 'auditor', state: 'passed' },
    { person: '陈', role: 'auditor', state: 'asked' },
    { person: '赵', role: 'auditor' },
    { person: '孙', role: 'copy' },
  ])
})
