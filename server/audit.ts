import { Refused, savedAlready } from './http/responses'
import type { Involvement } from './storage/records'

interface Entry {
  /** The `userId`. */
  auditor: string
  decision?: 'passed' | 'rejected'
  /** The reason for the decision. */
  remark?: string
}

/** The approval of a record by its auditors. Stored in the record. */
export interface Audit {
  /** Whether all auditors decide in turn, all in any order, or just one of them. */
  rule: 'in turn' | 'all' | 'one'
  /** Version of the record on which the auditors decide. It rises with each save. */
  round: number
  entries: Entry[]
  /** The `userId`s of the people who get a copy. */
  copies: string[]
}

interface Auditors {
  rule: Audit['rule']
  auditorIds: string[]
  copies?: string[]
}

/** Returns the audit after the record was saved: all auditors decide again. */
export const newRound = ({ rule, auditorIds, copies = [] }: Auditors, previous?: Audit): Audit => ({
  rule,
  round: (previous?.round ?? 0) + 1,
  entries: [...new Set(auditorIds)].map(auditorId => ({ auditor: auditorId })),
  copies,
})

/** Each domain stores these states as numbers of its own. */
export type AuditState = 'none' | 'waiting' | 'underway' | 'passed' | 'rejected'

export function stateOf({ rule, entries }: Audit): AuditState {
  if (!entries.length) return 'none'
  if (entries.some(({ decision }) => decision === 'rejected')) return 'rejected'
  const passCount = entries.filter(({ decision }) => decision).length
  if (passCount === entries.length || (passCount && rule === 'one')) return 'passed'
  return passCount ? 'underway' : 'waiting'
}

export function currentAuditorIds(audit: Audit): string[] {
  if (!['waiting', 'underway'].includes(stateOf(audit))) return []
  const undecidedIds = audit.entries.filter(({ decision }) => !decision).map(({ auditor }) => auditor)
  return audit.rule === 'in turn' ? undecidedIds.slice(0, 1) : undecidedIds
}

/** Returns the auditors whose turn has come since `previous`, or all current ones if the record was saved again. */
export function auditorIdsToNotify(audit: Audit, previous?: Audit) {
  const alreadyNotifiedIds = previous?.round === audit.round ? currentAuditorIds(previous) : []
  return currentAuditorIds(audit).filter(auditorId => !alreadyNotifiedIds.includes(auditorId))
}

export interface AuditDecision {
  decision: 'passed' | 'rejected'
  /** The `Audit.round` that the auditor saw. Decisions on an older one are refused. */
  round: number
  /** The reason, which only rejections need. */
  remark?: string
}

export function decide(
  audit: Audit,
  auditorId: string,
  { decision, round, remark = '' }: AuditDecision,
): Audit {
  if (round !== audit.round) throw new Refused('内容已有变化，请刷新后重新审核')
  const isOwn = (entry: Entry) => entry.auditor === auditorId
  const ownEntry = audit.entries.find(isOwn)
  // A retry: the response to the first tap was lost.
  if (ownEntry?.decision === decision) {
    if ((ownEntry.remark ?? '') === remark) return audit
    throw savedAlready()
  }
  if (!currentAuditorIds(audit).includes(auditorId)) throw new Refused('当前无需您审核，请刷新后查看')
  if (decision === 'rejected' && !remark.trim()) throw new Refused('请输入原因')
  const entries = audit.entries.map(entry =>
    isOwn(entry) ? { auditor: auditorId, decision, remark } : entry,
  )
  return { ...audit, entries }
}

/**
 * Replaces an auditor who has left the company. Without a successor, or if the successor is an auditor already, the
 * others decide alone, which may complete the audit.
 */
export function replaceAuditor(audit: Audit, leaverId: string, successorId?: string): Audit {
  if (!currentAuditorIds(audit).length) return audit
  const isAlreadyAuditor = audit.entries.some(({ auditor }) => auditor === successorId)
  const entries = audit.entries.flatMap(entry => {
    if (entry.auditor !== leaverId || entry.decision) return entry
    return successorId && !isAlreadyAuditor ? { auditor: successorId } : []
  })
  return { ...audit, entries }
}

/**
 * Returns the auditors and the people who get a copy, for the people index. The state "asked" means that it is the
 * auditor's turn.
 */
export function auditPeople(audit: Audit): Involvement[] {
  const currentIds = currentAuditorIds(audit)
  return [
    ...audit.entries.map(({ auditor, decision }) => ({
      person: auditor,
      role: 'auditor',
      state: decision ?? (currentIds.includes(auditor) ? 'asked' : undefined),
    })),
    ...audit.copies.map(userId => ({ person: userId, role: 'copy' })),
  ]
}
