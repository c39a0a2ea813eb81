import { expect, it } from 'vitest'
import {
  currentAuditorIds,
  auditPeople,
  decide,
  auditorIdsToNotify,
  newRound,
  replaceAuditor,
  stateOf,
  type Audit,
} from './audit'

const startAudit = (rule: Audit['rule'], auditorIds = ['林', '陈', '赵']) =>
  newRound({ rule, auditorIds, copies: ['孙'] })

/** "林+ 陈-": 林 passes, then 陈 rejects. */
const afterDecisions = (audit: Audit, decisions: string) =>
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
  const audit = afterDecisions(startAudit(rule), decisions)
  expect(stateOf(audit)).toBe(state)
  expect(currentAuditorIds(audit).join('')).toBe(asked)
})

it.each([
  ['whose turn is to come', 'in turn', '', '陈+', '当前无需您审核'],
  ['who is no auditor', 'all', '', '孙+', '当前无需您审核'],
  ['who comes too late', 'one', '林+', '陈-', '当前无需您审核'],
  ['who changes their mind', 'all', '林+', '林-', '当前无需您审核'],
] as const)('refuses someone %s', (_, rule, before, decision, refusal) => {
  const audit = afterDecisions(startAudit(rule), before)
  expect(() => afterDecisions(audit, decision)).toThrow(refusal)
})

it('refuses a rejection without a reason, and accepts a decision that arrives twice', () => {
  const audit = startAudit('in turn')
  expect(() => decide(audit, '林', { round: 1, decision: 'rejected', remark: ' ' })).toThrow('请输入原因')
  const passed = afterDecisions(audit, '林+')
  expect(afterDecisions(passed, '林+')).toBe(passed)
  const changed = { round: 1, decision: 'passed', remark: '下次附上合同' } as const
  expect(() => decide(passed, '林', changed)).toThrow('刚才已提交成功')
})

it('asks all auditors again after a save, and refuses decisions on the content before it', () => {
  const former = afterDecisions(startAudit('all'), '林+')
  const saved = newRound({ rule: 'all', auditorIds: ['林', '陈', '林'] }, former)
  expect(auditorIdsToNotify(saved, former)).toEqual(['林', '陈'])
  expect(() => decide(saved, '陈', { round: former.round, decision: 'passed' })).toThrow('内容已有变化')
  expect(stateOf(newRound({ rule: 'all', auditorIds: [] }, saved))).toBe('none')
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
  '%s, after "%s", %s is replaced by %s: asks "%s", tells "%s"',
  (rule, decisions, leaver, successor, asked, told) => {
    const former = afterDecisions(startAudit(rule), decisions)
    const audit = replaceAuditor(former, leaver, successor)
    expect(currentAuditorIds(audit).join('')).toBe(asked)
    expect(auditorIdsToNotify(audit, former).join('')).toBe(told)
  },
)

it('lists the record for its auditors and for those who get a copy', () => {
  expect(auditPeople(afterDecisions(startAudit('in turn'), '林+'))).toEqual([
    { person: '林', role: 'auditor', state: 'passed' },
    { person: '陈', role: 'auditor', state: 'asked' },
    { person: '赵', role: 'auditor' },
    { person: '孙', role: 'copy' },
  ])
})
