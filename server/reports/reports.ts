import type { ReportDefaults, ReportSummary, WorkReport } from '../../src/api/records/reports'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { Refused, savedAlready } from '../http/responses'
import { commentsOf } from '../comments'
import { atomic } from '../storage/database'
import { Records, type Filter, type Involvement, type Stored } from '../storage/records'
import { textOfHtml } from '../../src/app/formatting/textOfHtml'
import { excerptOf } from '../texts'
import { defineDomain, type Services } from '../services'
import { reportTypeName, type ReportForm, type ReportsQuery } from './requests'

/** Whoever created it is the writer. It is as old as its submission, a draft as its last save. */
export interface Report extends Omit<ReportForm, 'operation'> {
  isDraft: boolean
  /** Who else has opened it. */
  openedBy: string[]
}

/** Characters. A longer text stays in the report: a million of them for each of thousands would take gigabytes. */
const longestInNotice = 20_000

const personOf = (receiver: string[]) => receiver[2]

function peopleOf({ createId, isDraft, recipient, carbon }: Stored<Report>): Involvement[] {
  if (isDraft) return [{ person: createId, role: 'drafter' }]
  const readers = new Set([createId, ...[...recipient, ...carbon].map(personOf)])
  return [{ person: createId, role: 'writer' }, ...[...readers].map(person => ({ person, role: 'reader' }))]
}

/** What people report, and who gets it. Whoever asks is the first argument. */
class Reports {
  readonly records
  private readonly comments

  constructor(private readonly services: Services) {
    this.records = new Records<Report>(services.db, 'report', {
      fields: ['type'],
      people: peopleOf,
      shortenedFields: ['content'],
      omittedFields: ['voucher'],
      isUnlimited: true,
      searchTexts: report => {
        const { title, typeName, reporterName, content } = this.textOf(report)
        return [title, typeName, reporterName, textOfHtml(content)]
      },
    })
    this.comments = commentsOf(services)
    services.access.add('report', {
      find: id => this.records.get(id),
      read: ({ createId, isDraft, companyId }, { userId }) =>
        createId === userId || (!isDraft && this.services.people.isColleague(userId, companyId)),
      change: ({ isDraft, createId }, { userId }) => isDraft && createId === userId,
      name: () => '成果汇报',
      authorId: ({ createId }) => createId,
    })
    services.search.add('汇报', {
      records: this.records,
      readable: ({ userId }) => ({ people: { person: userId, role: 'reader' } }),
      show: this.describe,
    })
  }

  /** Keeps a new report, or a draft once more. Who gets it is told when it is submitted. */
  save(writer: SessionUser, form: ReportForm, draftId?: string) {
    const draft = draftId && this.records.get(draftId)
    if (draftId && !(draft && draft.createId === writer.userId)) throw new Refused('该草稿已不存在')
    if (draft && !draft.isDraft) throw new Refused('该汇报已提交，不能再修改')
    return this.keep(writer, form, draftId)
  }

  /** The writer has changed the form before they heard that it was saved. What somebody has read stays. */
  resubmit(writer: SessionUser, form: ReportForm, id: string) {
    const former = this.records.get(id)
    if (former?.createId !== writer.userId || former.openedBy.length || this.comments.count(id))
      throw savedAlready()
    // Its receivers have heard of it.
    if (!former.isDraft && form.operation === 1) throw savedAlready()
    return this.keep(writer, form, id)
  }

  private keep(writer: SessionUser, { operation, ...form }: ReportForm, formerId?: string) {
    const { userId, companyId } = writer
    const { people } = this.services
    people.checkColleagues('接收人', form.recipient.map(personOf), companyId)
    people.checkColleagues('抄送人', form.carbon.map(personOf), companyId)
    const report = { ...form, isDraft: operation === 1, openedBy: [] }
    return atomic(this.services.db, () => {
      // Kept anew: lists go by the age of records.
      if (formerId) this.records.remove(formerId)
      const origin = { companyId, ownerId: userId, createdAt: this.services.now() }
      const kept = this.records.insert(report, origin, formerId)
      if (!kept.isDraft) this.tell(kept, writer)
      return kept.id
    })
  }

  private tell(report: Stored<Report>, { userId }: SessionUser) {
    const { id, title, typeName, type, reporterName, content, ctype } = this.textOf(report)
    const notice = { id, title, typeName, type, reporterName, content, ctype }
    if (content.length > longestInNotice) notice.content = ''
    const receivers = new Set([...report.recipient, ...report.carbon].map(personOf))
    // Or they would get a chat with themselves.
    receivers.delete(userId)
    this.services.chat.notify({
      to: [...receivers],
      from: userId,
      description: 'workReport',
      data: notice,
    })
  }

  /** Those who can still be chosen. */
  private present(receivers: string[][], companyId: string) {
    const where = { id: receivers.map(personOf), gone: false, visitor: false }
    const here = new Set(this.services.people.accounts.ids({ companyId, where }))
    return receivers.filter(one => here.has(personOf(one)))
  }

  /** As a card shows them: of thousands it has place for the first. */
  private namesOf = (receivers: string[][]) =>
    this.services.people
      .users(receivers.slice(0, 50).map(personOf))
      .map(({ nickName }) => nickName)
      .join()

  list({ userId }: SessionUser, { type, selUser, operation, startTime, endTime, ...page }: ReportsQuery) {
    const filter: Filter<Report> = {
      people: { person: userId, role: operation === 2 ? 'drafter' : 'reader' },
      ownerId: selUser.length ? selUser : undefined,
      where: {
        type,
        createdAt: {
          from: startTime ? new Date(`${startTime}T00:00`).getTime() : undefined,
          to: endTime ? new Date(`${endTime}T23:59:59.999`).getTime() : undefined,
        },
      },
    }
    return this.records.lazyPage(page, filter, this.summary)
  }

  /** For questions. */
  describe = (report: Stored<Report>) => {
    const { typeName, content } = this.textOf(report)
    return { facts: { 类型: typeName, 汇报人: [report.createId] }, content: textOfHtml(content) }
  }

  private textOf = ({
    id,
    title,
    type,
    content,
    formContent,
    ctype,
    createId,
    createdAt,
  }: Stored<Report>) => ({
    id,
    title,
    type,
    typeName: reportTypeName(type),
    content,
    formContent,
    ctype,
    reporterName: this.services.people.accounts.get(createId)?.nickName ?? '',
    createTime: formatDate(createdAt),
  })

  /** Of a long text a card has place for the beginning. */
  private summary = (report: Stored<Report>): ReportSummary => ({
    ...this.textOf(report),
    reporterName: this.services.people.nameOf(report.createId),
    content: excerptOf(report.content),
    recipient: this.namesOf(report.recipient),
    carbon: this.namesOf(report.carbon),
    commentNumber: this.comments.count(report.id),
    browseNumber: report.openedBy.length,
  })

  /** Counts who opens it, each person once: a card and its page both ask. */
  open(user: SessionUser, id: string): Omit<WorkReport, 'commentInfo'> {
    this.services.access.checkRead(id, user)
    const report = this.records.get(id)
    if (!report) throw new Refused('该汇报不存在')
    const { createId, openedBy, companyId, isDraft } = report
    if (user.userId !== createId && !openedBy.includes(user.userId))
      this.records.change(report, { openedBy: [...openedBy, user.userId] })
    // For the form: readers don't see them, and there can be thousands.
    const receivers = (list: string[][]) => (isDraft ? this.present(list, companyId) : [])
    const writer = this.services.people.user(createId)
    return {
      ...this.textOf(report),
      reporterName: this.services.people.nameOf(createId),
      createId,
      recipient: receivers(report.recipient),
      carbon: receivers(report.carbon),
      voucher: report.voucher,
      nickName: writer?.nickName ?? '',
      avatar: writer?.avatar ?? '',
      postName: writer?.postName ?? '',
      companyName: writer?.company?.companyName ?? '',
    }
  }

  /** What a new report starts with: who got the last one, and its type. Its title would replace the day's. */
  defaults({ userId, companyId }: SessionUser): ReportDefaults | null {
    const last = this.records.find({ people: { person: userId, role: 'writer' } })
    if (!last) return null
    const receivers = (list: string[][]) => JSON.stringify(this.present(list, companyId))
    return { recipient: receivers(last.recipient), carbon: receivers(last.carbon), type: last.type }
  }
}

export const reportsOf = defineDomain(services => new Reports(services))
