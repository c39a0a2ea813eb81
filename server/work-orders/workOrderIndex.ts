import type Database from 'libsql'
import type { WorkOrderStatus, WorkOrderStatusCounts } from '../../src/api/records/workOrders'
import { tabStatusKey } from '../../src/features/work-orders/rules'
import { placeOf, type Stored } from '../records'
import type { Occurrence } from './occurrences'
import { statusOfAll, statusOfPart } from './status'

/** What someone is to an occurrence. */
const roles = { initiator: 1, principal: 2, carbon: 3 }

/** The status without the clock stands in the table; open work whose end has passed is overdue. */
const statusNow = `case when status < 3 and ends <> '' and ends < ? then 6 else status end`

/** Whose occurrences a list shows. A principal's list goes by their own part, the others by the occurrence. */
const scopes: Record<string, string> = {
  1: 'role = 1 and user = ?',
  2: 'role = 2 and user = ?',
  3: 'role = 3 and user = ?',
  4: 'role = 1 and occurrence in (select occurrence from work_order_role where user = ?)',
  5: 'role = 1 and occurrence in (select occurrence from work_order_role where user = ? and role < 3)',
}

/** Who has which work orders: lists and counts read nothing else. */
export class WorkOrderIndex {
  constructor(private readonly db: Database.Database) {
    db.exec(`create table if not exists work_order_role (
      occurrence text not null, role integer not null, user text not null, part text,
      work_order text not null, status integer not null, starts text not null, ends text not null,
      type integer not null, title text not null, files integer not null, repetition integer not null,
      primary key (user, role, occurrence)
    ) without rowid;
    create index if not exists work_order_roles on work_order_role (occurrence, role);
    create index if not exists work_order_part on work_order_role (part) where part is not null;
    create index if not exists work_order_series on work_order_role (work_order, role);`)
  }

  put({ id, createId, parts, carbon, ...occurrence }: Stored<Occurrence>) {
    this.remove(id)
    const insert = this.db.prepare(
      'insert or replace into work_order_role values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)',
    )
    const add = (role: number, user: string, status: number, part: string | null = null) =>
      insert.run(
        ...[id, role, user, part, occurrence.workOrderId, status, occurrence.startTime, occurrence.endTime],
        ...[occurrence.type, occurrence.title, occurrence.cooperativeFile ? 1 : 2, occurrence.isRepetition],
      )
    const status = statusOfAll(parts)
    add(roles.initiator, createId, status)
    for (const part of parts) add(roles.principal, part.principal, statusOfPart(part), part.id)
    for (const userId of carbon) add(roles.carbon, userId, status)
  }

  remove(id: string) {
    this.db.prepare('delete from work_order_role where occurrence = ?').run(id)
  }

  occurrenceOf(part: string) {
    const row = this.db.prepare('select occurrence from work_order_role where part = ?').get(part)
    return (row as { occurrence: string } | undefined)?.occurrence
  }

  /** The oldest first. */
  occurrencesOf(workOrderId: string) {
    const rows = this.db
      .prepare('select occurrence from work_order_role where work_order = ? and role = 1 order by occurrence')
      .all(workOrderId) as { occurrence: string }[]
    return rows.map(({ occurrence }) => occurrence)
  }

  /** The newest first. */
  page(me: string, now: string, query: Record<string, string>) {
    const { condition, values } = this.filter(me, query)
    const wanted = query.status ? ` and ${statusNow} = ?` : ''
    if (wanted) values.push(now, Number(query.status))
    const { start, size } = placeOf(query)
    const from = `from work_order_role where ${condition}${wanted}`
    const { total } = this.db.prepare(`select count(*) as total ${from}`).get(...values) as { total: number }
    const rows = this.db
      .prepare(`select occurrence ${from} order by occurrence desc limit ? offset ?`)
      .all(...values, size, start) as { occurrence: string }[]
    return { ids: rows.map(({ occurrence }) => occurrence), total }
  }

  counts(me: string, now: string, query: Record<string, string>): WorkOrderStatusCounts {
    const { condition, values } = this.filter(me, query)
    const rows = this.db
      .prepare(
        `select ${statusNow} as now, count(*) as total from work_order_role where ${condition} group by now`,
      )
      .all(now, ...values) as { now: WorkOrderStatus; total: number }[]
    const counts = { notStart: 0, underway: 0, completed: 0, scored: 0, canceled: 0, overdue: 0, total: 0 }
    for (const { now: status, total } of rows) {
      counts[tabStatusKey[status]] = total
      counts.total += total
    }
    return counts
  }

  private filter(me: string, query: Record<string, string>) {
    const conditions = [scopes[query.showType] ?? scopes[4]]
    const values: unknown[] = [me]
    const where = (value: string | undefined, condition: string) => {
      if (!value) return
      conditions.push(condition)
      values.push(value)
    }
    const anyOf = (ids?: string) => ids && JSON.stringify(ids.split(','))
    const held = (role: number) =>
      `occurrence in (select occurrence from work_order_role where role = ${role} and user in (select value from json_each(?)))`
    where(query.title?.trim(), 'instr(lower(title), lower(?)) > 0')
    where(anyOf(query.typeArray || query.type), 'type in (select cast(value as integer) from json_each(?))')
    where(query.hasCooperativeFile, 'files = cast(? as integer)')
    where(query.isRepetition, 'repetition = cast(? as integer)')
    where(anyOf(query.initiator), held(roles.initiator))
    where(anyOf(query.principal), held(roles.principal))
    // What lies at least partly between the two times.
    where(query.startTime, 'ends >= ?')
    where(query.endTime, `starts <> '' and starts <= ?`)
    return { condition: conditions.join(' and '), values }
  }
}
