import { Refused, savedAlready } from './answers'
import type { Involvement } from './records'

interface Entry {
  /** The `userId`. */
  auditor: string
  decision?: 'passed' | 'rejected'
  /** Why it was rejected. */
  remark?: string
}

/** Who has to pass a record before it counts. It is kept in the record and changed by the functions below. */
export interface Audit {
  /** One after the other in this order, all in any order, or one for all. */
  rule: 'in turn' | 'all' | 'one'
  /** Rises with each save. Phones get it with the record and send it back with the decision. */
  round: number
  entries: Entry[]
  /** The `userId` of those who get a copy. */
  copies: string[]
}

interface Auditors {
  rule: Audit['rule']
  auditors: string[]
  copies?: string[]
}

/** Begins with each save: all are asked anew. Without auditors nobody is, as for a cancelled record. */
export const newRound = ({ rule, auditors, copies = [] }: Auditors, former?: Audit): Audit => ({
  rule,
  round: (former?.round ?? 0) + 1,
  entries: [...new Set(auditors)].map(auditor => ({ auditor })),
  copies,
})

/** Each domain has its own numbers for these. */
export type AuditState = 'none' | 'waiting' | 'underway' | 'passed' | 'rejected'

export function stateOf({ rule, entries }: Audit): AuditState {
  if (!entries.length) return 'none'
  if (entries.some(({ decision }) => decision === 'rejected')) return 'rejected'
  const passes = entries.filter(({ decision }) => decision).length
  if (passes === entries.length || (passes && rule === 'one')) return 'passed'
  return passes ? 'underway' : 'waiting'
}

/** Whose decision the record waits for. */
export function askedOf(audit: Audit): string[] {
  if (!['waiting', 'underway'].includes(stateOf(audit))) return []
  const open = audit.entries.filter(({ decision }) => !decision).map(({ auditor }) => auditor)
  return audit.rule === 'in turn' ? open.slice(0, 1) : open
}

/** Who has to be told that it is their turn, after a save, a decision or a change of auditors. */
export function newlyAsked(audit: Audit, former?: Audit) {
  const told = former?.round === audit.round ? askedOf(former) : []
  return askedOf(audit).filter(auditor => !told.includes(auditor))
}

export interface AuditDecision {
  decision: 'passed' | 'rejected'
  /** What the auditor has read. */
  round: number
  /** The reason. A rejection needs one. */
  remark?: string
}

export function decide(
  audit: Audit,
  auditor: string,
  { decision, round, remark = '' }: AuditDecision,
): Audit {
  if (round !== audit.round) throw new Refused('内容已有变化，请刷新后重新审核')
  const isTheirs = (entry: Entry) => entry.auditor === auditor
  const former = audit.entries.find(isTheirs)
  // The answer to the first tap was lost.
  if (former?.decision === decision) {
    if ((former.remark ?? '') === remark) return audit
    throw savedAlready()
  }
  if (!askedOf(audit).includes(auditor)) throw new Refused('当前无需您审核，请刷新后查看')
  if (decision === 'rejected' && !remark.trim()) throw new Refused('请输入原因')
  const entries = audit.entries.map(entry => (isTheirs(entry) ? { auditor, decision, remark } : entry))
  return { ...audit, entries }
}

/**
 * For someone who has left: the successor is asked instead. Without one, or when that one is an auditor already, the
 * others decide alone, which may pass the record.
 */
export function replaceAuditor(audit: Audit, leaver: string, successor?: string): Audit {
  if (!askedOf(audit).length) return audit
  const isKnown = audit.entries.some(({ auditor }) => auditor === successor)
  const entries = audit.entries.flatMap(entry => {
    if (entry.auditor !== leaver || entry.decision) return entry
    return successor && !isKnown ? { auditor: successor } : []
  })
  return { ...audit, entries }
}

/** For the record's `people`. An auditor's state is "asked", "passed", "rejected" or nothing. */
export function auditPeople(audit: Audit): Involvement[] {
  const asked = askedOf(audit)
  return [
    ...audit.entries.map(({ auditor, decision }) => ({
      person: auditor,
      role: 'auditor',
      state: decision ?? (asked.includes(auditor) ? 'asked' : undefined),
    })),
    ...audit.copies.map(person => ({ person, role: 'copy' })),
  ]
}
