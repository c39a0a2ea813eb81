import type Database from 'libsql'
import type { ConversationType } from '../../src/chat/client/types'
import { addColumn, afterCommit, atomic } from '../storage/database'

/**
 * A thread is a conversation that all members share, a view is one member's side of it. `user` columns contain chat
 * accounts. `chat_entry` is the history, with lowercase text for searches. `version`, `created`, `changed` and
 * `peer_read` are values of one counter, which tells phones what they have missed.
 */
const schema = `
create table if not exists chat_clock (version integer not null);

create table if not exists chat_thread (
  id text primary key, kind text not null, last_seq integer not null default 0,
  last_time integer not null default 0, last_created integer not null default 0, changed integer not null
) without rowid;

create table if not exists chat_group (
  id text primary key, name text not null, avatar text not null, type text not null, owner text not null,
  introduction text not null default '', notification text not null default '',
  created_at integer not null, members integer not null default 0, dissolved integer not null default 0
) without rowid;

create table if not exists chat_view (
  user text not null, thread text not null, conversation text not null,
  member integer not null default 1, shown integer not null default 0, pinned integer not null default 0,
  unread integer not null default 0, read_seq integer not null default 0, from_seq integer not null default 0,
  remind text not null default 'notify', name_card text not null default '', joined integer not null default 0,
  changed integer not null,
  primary key (user, thread)
) without rowid;
create index if not exists chat_view_of_thread on chat_view (thread, member, joined);

create table if not exists chat_message (
  thread text not null, seq integer not null, id text not null unique, sender text not null,
  receiver text not null, time integer not null, type text not null, payload text not null,
  extra text not null, revoked integer not null default 0, peer_read integer not null default 0,
  created integer not null, changed integer not null,
  primary key (thread, seq)
) without rowid;
create index if not exists chat_message_created on chat_message (thread, created);
create index if not exists chat_message_changed on chat_message (thread, changed);
create index if not exists chat_message_read on chat_message (thread, peer_read);

create table if not exists chat_entry (
  thread text not null, seq integer not null, kind integer not null, words text not null,
  primary key (thread, seq)
) without rowid;

create table if not exists chat_deleted (
  user text not null, thread text not null, seq integer not null, primary key (user, thread, seq)
) without rowid;

create table if not exists chat_mention (
  user text not null, thread text not null, seq integer not null, kind integer not null,
  primary key (user, thread, seq)
) without rowid;
create index if not exists chat_mention_of_thread on chat_mention (thread, user);

create table if not exists chat_pin (
  id text primary key, thread text not null, seq integer not null, user_id text not null, name text not null,
  time integer not null, unique (thread, seq)
) without rowid;

create table if not exists chat_pin_read (
  pin text not null, user_id text not null, name text not null, time integer not null,
  primary key (pin, user_id)
) without rowid;

create table if not exists chat_friend (
  user text not null, friend text not null, remark text not null default '', since integer not null,
  primary key (user, friend)
) without rowid;

create table if not exists chat_friend_group (
  user text not null, name text not null, position integer not null, members text not null default '[]',
  primary key (user, name)
) without rowid;

create table if not exists chat_block (
  user text not null, blocked text not null, primary key (user, blocked)
) without rowid;

create table if not exists chat_application (
  applicant text not null, receiver text not null, wording text not null, source text not null,
  remark text not null, group_name text not null, time integer not null, read integer not null default 0,
  primary key (applicant, receiver)
) without rowid;
create index if not exists chat_application_to on chat_application (receiver);

create table if not exists chat_call (id text primary key, data text not null) without rowid;

create table if not exists chat_notice (id text primary key, notice text not null) without rowid;
`

export interface GroupRow {
  id: string
  name: string
  avatar: string
  type: string
  owner: string
  introduction: string
  notification: string
  created_at: number
  members: number
  dissolved: number
  /** Hash of the last request to create the group, to recognize retries. */
  wish: string
}

export interface ThreadRow {
  id: string
  kind: ConversationType
  last_seq: number
  /** In seconds since the epoch, as in messages. */
  last_time: number
  last_created: number
}

export interface ViewRow {
  user: string
  thread: string
  /** The `conversationID` for this user. */
  conversation: string
  /** 0 if the user is no longer in the group. */
  member: number
  /** 1 while the conversation is in the user's list. */
  shown: number
  pinned: number
  unread: number
  read_seq: number
  /** `seq` of the last message before the user joined. Only later messages are visible. */
  from_seq: number
  remind: string
  name_card: string
  joined: number
}

export interface MessageRow {
  thread: string
  seq: number
  id: string
  sender: string
  receiver: string
  time: number
  type: string
  payload: string
  /** Further fields for phones, as JSON. */
  extra: string
  revoked: number
  /** The counter's value when the receiver read the message. Of many read at once, only the newest have one. */
  peer_read: number
  created: number
  changed: number
  /** The sender's name in the group. */
  name_card: string
  /** Whether the receiver has read the message. Always 0 in groups. */
  is_read: number
}

export interface ApplicationRow {
  applicant: string
  receiver: string
  wording: string
  source: string
  remark: string
  group_name: string
  time: number
  read: number
}

type Value = string | number | null
type Values = Record<string, Value>

const assignments = (values: Values, separator: string) =>
  Object.keys(values)
    .map(column => `${column} = ?`)
    .join(separator)

export class ChatDatabase {
  private readonly statements = new Map<string, Database.Statement>()

  constructor(private readonly db: Database.Database) {
    db.exec(schema)
    addColumn(db, 'chat_group', "wish text not null default ''")
    // The counter starts at 1, since phones without data send 0.
    if (!this.get('select version from chat_clock')) this.run('insert into chat_clock values (1)')
  }

  /** The counter of changes. Never kept in memory, since a failed transaction sets it back. */
  get version() {
    return this.get<{ version: number }>('select version from chat_clock')!.version
  }

  /** Increments and returns the counter of changes. */
  nextVersion() {
    this.run('update chat_clock set version = version + 1')
    return this.version
  }

  all<Row>(sql: string, ...values: Value[]) {
    return this.statement(sql).all(values) as Row[]
  }

  get<Row>(sql: string, ...values: Value[]): Row | undefined {
    return this.all<Row>(sql, ...values)[0]
  }

  run(sql: string, ...values: Value[]) {
    return this.atomic(() => this.statement(sql).run(values).changes)
  }

  insert(table: string, row: Values, onConflict: 'fail' | 'ignore' | 'replace' = 'fail') {
    const columns = Object.keys(row)
    const sql = `insert or ${onConflict} into ${table} (${columns}) values (${columns.map(() => '?')})`
    this.run(sql, ...Object.values(row))
  }

  update(table: string, row: Values, where: Values) {
    const sql = `update ${table} set ${assignments(row, ', ')} where ${assignments(where, ' and ')}`
    return this.run(sql, ...Object.values(row), ...Object.values(where))
  }

  remove(table: string, where: Values) {
    this.run(`delete from ${table} where ${assignments(where, ' and ')}`, ...Object.values(where))
  }

  /**
   * Changes fields of a JSON object. Returns nothing for other texts. The database does this, since JavaScript would
   * round long numbers and reorder fields with numeric names.
   */
  setJsonFields(text: string, fields: Record<string, unknown>) {
    const isRecord = this.get<{ type: string | null }>(
      'select case when json_valid(?) then json_type(?) end as type',
      text,
      text,
    )
    if (isRecord?.type !== 'object') return
    const changes = Object.entries(fields)
    return this.get<{ text: string }>(
      `select json_set(? ${changes.map(() => ', ?, json(?)').join('')}) as text`,
      ...[text, ...changes.flatMap(([name, value]) => [`$."${name}"`, JSON.stringify(value)])],
    )!.text
  }

  atomic = <Result>(work: () => Result) => atomic(this.db, work)
  afterCommit = (action: () => void) => afterCommit(this.db, action)

  private statement(sql: string) {
    const cached = this.statements.get(sql)
    if (cached) return cached
    const statement = this.db.prepare(sql)
    this.statements.set(sql, statement)
    return statement
  }
}
