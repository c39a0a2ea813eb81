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

/** Owned by the writer. `createdAt` is the time when it was submitted or, for drafts, saved. */
export interface Report extends Omit<ReportForm, 'operation'> {
  isDraft: boolean
  /** `userId`s of other people who have opened it. */
  openedBy: string[]
}

/** Longer texts are left out of notices: 200,000 characters for thousands of people would take gigabytes. */
const maxNoticeText = 20_000

const userIdOf = (receiver: string[]) => receiver[2]

function peopleOf({ createId, isDraft, recipient, carbon }: Stored<Report>): Involvement[] {
  if (isDraft) return [{ person: createId, role: 'drafter' }]
  const readers = new Set([createId, ...[...recipient, ...carbon].map(userIdOf)])
  return [{ person: createId, role: 'writer' }, ...[...readers].map(person => ({ person, role: 'reader' }))]
}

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

  /** Saves a new report or a draft. Receivers are notified when it is submitted. */
  save(writer: SessionUser, form: ReportForm, draftId?: string) {
    const draft = draftId && this.records.get(draftId)
    if (draftId && !(draft && draft.createId === writer.userId)) throw new Refused('该草稿已不存在')
    if (draft && !draft.isDraft) throw new Refused('该汇报已提交，不能再修改')
    return this.store(writer, form, draftId)
  }

  /** Updates the report of an earlier submit, unless somebody has read it. */
  resubmit(writer: SessionUser, form: ReportForm, id: string) {
    const former = this.records.get(id)
    if (former?.createId !== writer.userId || former.openedBy.length || this.comments.count(id))
      throw savedAlready()
    // Can't become a draft again, since receivers have been notified.
    if (!former.isDraft && form.operation === 1) throw savedAlready()
    return this.store(writer, form, id)
  }

  private store(writer: SessionUser, { operation, ...form }: ReportForm, formerId?: string) {
    const { userId, companyId } = writer
    const { people } = this.services
    people.checkColleagues('接收人', form.recipient.map(userIdOf), companyId)
    people.checkColleagues('抄送人', form.carbon.map(userIdOf), companyId)
    const report = { ...form, isDraft: operation === 1, openedBy: [] }
    return atomic(this.services.db, () => {
      // Inserted again, since lists are sorted by `createdAt`.
      if (formerId) this.records.remove(formerId)
      const origin = { companyId, ownerId: userId, createdAt: this.services.now() }
      const saved = this.records.insert(report, origin, formerId)
      if (!saved.isDraft) this.notifyReceivers(saved, writer)
      return saved.id
    })
  }

  private notifyReceivers(report: Stored<Report>, { userId }: SessionUser) {
    const { id, title, typeName, type, reporterName, content, ctype } = this.textOf(report)
    const notice = { id, title, typeName, type, reporterName, content, ctype }
    if (content.length > maxNoticeText) notice.content = ''
    const receivers = new Set([...report.recipient, ...report.carbon].map(userIdOf))
    receivers.delete(userId)
    this.services.chat.notify({
      to: [...receivers],
      from: userId,
      description: 'workReport',
      data: notice,
    })
  }

  /** Returns the receivers who still work in the company. */
  private currentReceivers(receivers: string[][], companyId: string) {
    const where = { id: receivers.map(userIdOf), gone: false, visitor: false }
    const currentIds = new Set(this.services.people.accounts.ids({ companyId, where }))
    return receivers.filter(one => currentIds.has(userIdOf(one)))
  }

  /** Returns the first 50 names for a card, since there can be thousands. */
  private namesOf = (receivers: string[][]) =>
    this.services.people
      .users(receivers.slice(0, 50).map(userIdOf))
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
    return this.records.lazyPage(page, filter, this.toSummary)
  }

  /** Returns the facts and the content of a search result. */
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

  /** Returns a report for cards, which only show the beginning of long texts. */
  private toSummary = (report: Stored<Report>): ReportSummary => ({
    ...this.textOf(report),
    reporterName: this.services.people.nameOf(report.createId),
    content: excerptOf(report.content),
    recipient: this.namesOf(report.recipient),
    carbon: this.namesOf(report.carbon),
    commentNumber: this.comments.count(report.id),
    browseNumber: report.openedBy.length,
  })

  /** Returns a report, and counts each reader once. */
  open(user: SessionUser, id: string): Omit<WorkReport, 'commentInfo'> {
    this.services.access.checkRead(id, user)
    const report = this.records.get(id)
    if (!report) throw new Refused('该汇报不存在')
    const { createId, openedBy, companyId, isDraft } = report
    if (user.userId !== createId && !openedBy.includes(user.userId))
      this.records.change(report, { openedBy: [...openedBy, user.userId] })
    // Only the form for drafts needs the receivers, who can be thousands.
    const receivers = (list: string[][]) => (isDraft ? this.currentReceivers(list, companyId) : [])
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

  /** Returns the receivers and type of the user's last report, for a new one. */
  defaults({ userId, companyId }: SessionUser): ReportDefaults | null {
    const last = this.records.find({ people: { person: userId, role: 'writer' } })
    if (!last) return null
    const receivers = (list: string[][]) => JSON.stringify(this.currentReceivers(list, companyId))
    return { recipient: receivers(last.recipient), carbon: receivers(last.carbon), type: last.type }
  }
}

export const reportsOf = defineDomain(services => new Reports(services))
