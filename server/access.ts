import type { SessionUser } from '../src/api/records/session'
import { Refused } from './http/refused'

/** Registered by each domain for its records, with `Access.add`. */
export interface Permissions<T> {
  /** Returns the record with this id, or the record that contains the part with this id. */
  find: (id: string) => T | undefined
  read: (record: T, user: SessionUser) => boolean
  change: (record: T, user: SessionUser) => boolean
  /** Whether the user may write comments. Defaults to `read`. */
  comment?: (record: T, user: SessionUser) => boolean
  /** Whether the user may read the comments. Defaults to `read`. */
  readComments?: (record: T, user: SessionUser) => boolean
  /** Label of the record in notices about comments, such as 工单. */
  name?: (record: T) => string
  /** The person to notify of new comment threads. */
  authorId?: (record: T) => string
}

type Check = (id: string, user: SessionUser) => boolean

/**
 * Permission check for the records of all domains, and for their comments, key items and files. It refuses access to
 * records of domains that have not called `add`.
 */
export class Access {
  private readonly domains = new Map<
    string,
    Record<'canRead' | 'canChange' | 'canComment' | 'canReadComments', Check> &
      Record<'nameOf' | 'authorOf', (id: string) => string>
  >()

  add<T>(
    domain: string,
    { find, read, change, comment = read, readComments = read, name, authorId }: Permissions<T>,
  ) {
    const checkWith =
      (allows: typeof read): Check =>
      (id, user) => {
        const record = find(id)
        return record !== undefined && allows(record, user)
      }
    const textWith = (toText?: (record: T) => string) => (id: string) => {
      const record = toText && find(id)
      return record ? toText!(record) : ''
    }
    this.domains.set(domain, {
      canRead: checkWith(read),
      canChange: checkWith(change),
      canComment: checkWith(comment),
      canReadComments: checkWith(readComments),
      nameOf: textWith(name),
      authorOf: textWith(authorId),
    })
  }

  canRead: Check = (id, user) => [...this.domains.values()].some(domain => domain.canRead(id, user))

  canChange: Check = (id, user) => [...this.domains.values()].some(domain => domain.canChange(id, user))

  canComment: Check = (id, user) => [...this.domains.values()].some(domain => domain.canComment(id, user))

  canReadComments: Check = (id, user) =>
    [...this.domains.values()].some(domain => domain.canReadComments(id, user))

  nameOf = (id: string) => this.findText(id, 'nameOf')

  authorIdOf = (id: string) => this.findText(id, 'authorOf')

  private findText(id: string, method: 'nameOf' | 'authorOf') {
    for (const domain of this.domains.values()) {
      const text = domain[method](id)
      if (text) return text
    }
    return ''
  }

  checkRead(id: string, user: SessionUser) {
    if (!this.canRead(id, user)) throw new Refused('该内容不存在或您无权查看')
  }
  checkReadComments(id: string, user: SessionUser) {
    if (!this.canReadComments(id, user)) throw new Refused('该内容不存在或您无权查看')
  }
  checkComment(id: string, user: SessionUser) {
    this.checkRead(id, user)
    if (!this.canComment(id, user)) throw new Refused('您不能评论该内容')
  }
}
