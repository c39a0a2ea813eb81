import type { SessionUser } from '../src/api/records/session'
import { Refused } from './refused'

/** What a domain says of its records. */
export interface Rights<Record> {
  /** The record with this id, or the one that a part with this id belongs to. */
  find: (id: string) => Record | undefined
  read: (record: Record, user: SessionUser) => boolean
  change: (record: Record, user: SessionUser) => boolean
  /** Who may write comments on it: whoever may read it, unless the domain says otherwise. */
  comment?: (record: Record, user: SessionUser) => boolean
  /** Who may read what others have written about it; the same holds. */
  readComments?: (record: Record, user: SessionUser) => boolean
  /** What the app calls it: whoever is answered there reads where that was. */
  name?: (record: Record) => string
  /** Who is answered by a comment that answers no other. */
  author?: (record: Record) => string
}

type Question = (id: string, user: SessionUser) => boolean

/**
 * Who may read and who may change the records of all domains. What hangs on a record of any domain asks here:
 * comments, key items, attached files. What no domain has added is open to nobody.
 */
export class Access {
  private readonly domains = new Map<
    string,
    Record<'canRead' | 'canChange' | 'canComment' | 'canReadComments', Question> &
      Record<'nameOf' | 'authorOf', (id: string) => string>
  >()

  add<Entry>(
    domain: string,
    { find, read, change, comment = read, readComments = read, name, author }: Rights<Entry>,
  ) {
    const question =
      (allows: typeof read): Question =>
      (id, user) => {
        const record = find(id)
        return record !== undefined && allows(record, user)
      }
    const about = (tell?: (record: Entry) => string) => (id: string) => {
      const record = tell && find(id)
      return record ? tell!(record) : ''
    }
    this.domains.set(domain, {
      canRead: question(read),
      canChange: question(change),
      canComment: question(comment),
      canReadComments: question(readComments),
      nameOf: about(name),
      authorOf: about(author),
    })
  }

  canRead: Question = (id, user) => [...this.domains.values()].some(domain => domain.canRead(id, user))

  canChange: Question = (id, user) => [...this.domains.values()].some(domain => domain.canChange(id, user))

  canComment: Question = (id, user) => [...this.domains.values()].some(domain => domain.canComment(id, user))

  canReadComments: Question = (id, user) =>
    [...this.domains.values()].some(domain => domain.canReadComments(id, user))

  /** What the app calls the record with this id, such as 工单. */
  nameOf = (id: string) => this.told(id, 'nameOf')

  authorOf = (id: string) => this.told(id, 'authorOf')

  private told(id: string, question: 'nameOf' | 'authorOf') {
    for (const domain of this.domains.values()) {
      const answer = domain[question](id)
      if (answer) return answer
    }
    return ''
  }

  /** Refuses who may not read what has this id, in any domain: a domain's own routes look among its own records. */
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
