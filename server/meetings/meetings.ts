import type { Meeting, MeetingRow } from '../../src/api/records/meetings'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate, dateFormats } from '../../src/app/formatting/dates'
import { minute, toTimestamp } from '../../src/app/formatting/dateMath'
import { meetingStatusChip } from '../../src/features/meetings/meeting'
import { Refused } from '../http/responses'
import { inherit } from '../leavers'
import { newId, Records, type Filter, type Stored } from '../storage/records'
import { textOfHtml } from '../../src/app/formatting/textOfHtml'
import { defineDomain, type Services } from '../services'
import { mergeTexts } from './mergeTexts'
import { maxMeetingTextLength, type MeetingForm, type MeetingsQuery } from './requests'
import { mergeTranscripts, insertWords, type TranscriptEntry } from './transcript'

export interface Recording {
  /** Start of the recording (or of its upload) in ms, and a random part. */
  name: string
  path: string
  /**
   * The number in the transcript's placeholder, such as "录音2". It doesn't change when an earlier recording arrives
   * late.
   */
  number: number
  /** Whether the transcript contains the words, or the final reason why there are none. */
  isWritten?: true
  /** The recording's placeholder line in the transcript. */
  line?: string
  /** When speech recognition first failed for this recording. */
  missedAt?: number
}

/** `createId` is the host. */
interface StoredMeeting extends Pick<Meeting, 'meetingName' | 'meetingType' | 'status'> {
  /** In ms since the epoch. */
  start: number
  reminderStartTime: number | ''
  /** `userId`s. */
  participants: string[]
  /** The id that the phone gave to a memo. */
  phoneId: string
  /** The sort key of lists, highest first. */
  place: number
  /** People who were reminded of the current start time. */
  reminded: string[]
  /** People who were invited, or reminded of an earlier start time. */
  informed?: string[]
  /** The session of the phone that is recording. */
  recorder: string
  recordedBy: string[]
  /** In the order of their start. */
  recordings: Recording[]
  /** The number of recordings that still wait for their transcript. */
  unwritten: number
}

/** Stored separately, since lists don't need these long texts. */
interface MeetingTexts extends Pick<Meeting, 'remark' | 'attachmentText' | 'aiAttachmentText'> {
  /**
   * Transcripts that have replaced their placeholders. Users who began to edit before may still save the
   * placeholders.
   */
  arrivals?: TranscriptEntry[]
}

const textsIdOf = (id: string) => `${id}-texts`

export const endOfDay = (moment: number) => new Date(moment).setHours(24, 0, 0, 0)

/** Planned for today or later, and not begun. */
const isUpcoming = ({ status, start }: Pick<StoredMeeting, 'status' | 'start'>, now: number) =>
  status === 0 && now < endOfDay(start)

/** Larger than any timestamp. */
const sortKeyOffset = 1e14
/** Running meetings come first, then upcoming ones, soonest first, then past ones, latest first. */
function sortKeyOf(plan: Pick<StoredMeeting, 'status' | 'start'>, now: number) {
  const { status, start } = plan
  if (status === 1 || status === 3) return sortKeyOffset + start
  return isUpcoming(plan, now) ? sortKeyOffset - start : start
}

const memberIdsOf = ({ createId, participants }: Stored<StoredMeeting>) => [
  ...new Set([createId, ...participants]),
]

export const meetingJobs = { reminder: 'meeting-reminder', day: 'meeting-day' }

export class Meetings {
  readonly records
  private readonly texts

  constructor(private readonly services: Services) {
    const { db, access, jobQueue } = services
    this.texts = new Records<MeetingTexts>(db, 'meeting-texts', { isUnlimited: true })
    this.records = new Records<StoredMeeting>(db, 'meeting', {
      fields: ['meetingName', 'meetingType', 'status', 'start', 'unwritten', 'phoneId'],
      people: meeting =>
        memberIdsOf(meeting).map(person => ({ person, role: 'member', state: meeting.status })),
      sortKey: ({ place }) => place,
      searchTexts: meeting => {
        const { remark, aiAttachmentText, attachmentText } = this.textsOf(meeting.id)
        return [meeting.meetingName, textOfHtml(remark), textOfHtml(aiAttachmentText), attachmentText]
      },
    })
    access.add('meeting', {
      find: id => this.records.get(id.replace(/-texts$/, '')),
      read: (meeting, { userId }) => memberIdsOf(meeting).includes(userId),
      change: ({ createId }, { userId }) => createId === userId,
    })
    inherit(services, '会议', this.records, { openRecords: { where: { status: [0, 1, 3] } } })
    jobQueue.on(meetingJobs.reminder, id => this.remind(id))
    jobQueue.on(meetingJobs.day, id => {
      const meeting = this.records.get(id)
      if (meeting?.status === 3) this.saveChanges(id, {})
      // Nobody has started the meeting, or nobody has ended it. From now on, lists sort it among the past ones.
      else if (meeting) this.records.change(meeting, { place: meeting.start })
    })
    services.search.add('会议', {
      records: this.records,
      readable: ({ userId }) => ({ people: { person: userId, role: 'member' } }),
      dayField: 'start',
      state: { field: 'status', nameOf: status => meetingStatusChip({ status }).label },
      show: ({ start, createId, participants }) => ({
        facts: {
          时间: formatDate(start, 'YYYY-MM-DD HH:mm'),
          主持人: [createId],
          参会人: participants,
        },
      }),
    })
  }

  textsOf = (id: string): MeetingTexts =>
    this.texts.get(textsIdOf(id)) ?? { remark: '', attachmentText: '', aiAttachmentText: '' }

  find({ userId }: SessionUser, id: string) {
    const meeting = this.records.get(id)
    if (!meeting || !memberIdsOf(meeting).includes(userId)) throw new Refused('该会议不存在或您未参加')
    return meeting
  }

  /** Schedules the reminder, and a job at midnight that updates the sort key. Returns the current sort key. */
  private schedule(id: string, { status, start, reminderStartTime }: StoredMeeting) {
    const { jobQueue, now } = this.services
    const isPlanned = status === 0
    const lastDay = isPlanned ? endOfDay(start) : endOfDay(now())
    jobQueue.schedule(
      meetingJobs.reminder,
      id,
      isPlanned && reminderStartTime ? start - reminderStartTime * minute : undefined,
    )
    jobQueue.schedule(meetingJobs.day, id, status !== 2 && now() < lastDay ? lastDay : undefined)
    return sortKeyOf({ status, start }, now())
  }

  saveChanges(id: string, fields: Partial<StoredMeeting>) {
    const place = this.schedule(id, { ...this.records.get(id)!, ...fields })
    this.records.change(id, { ...fields, place })
  }

  save(user: SessionUser, { meetingId, ...form }: MeetingForm) {
    if (!meetingId) return this.create(user, form)
    const meeting = this.find(user, meetingId)
    const isHost = meeting.createId === user.userId
    const { remark, ...hostTexts } = this.mergeWritten(meetingId, form)
    if (meeting.status === 2 && !isHost && remark !== undefined)
      throw new Refused('会议已结束，只有主持人可以修改')
    const ended = form.status === 2 && { status: 2 as const, recorder: '' }
    // The meeting's search texts are updated when it is saved below, so these texts are saved first.
    this.texts.change(textsIdOf(meetingId), {
      ...(remark !== undefined && { remark }),
      ...(isHost && hostTexts),
    })
    const plan = isHost ? this.toMeetingFields(user, form, meeting) : {}
    this.saveChanges(meetingId, { ...plan, ...ended })
    const { participants = meeting.participants } = plan
    const staying = new Set(participants)
    const leftIds = meeting.participants.filter(person => !staying.has(person))
    const now = this.services.now()
    if (plan.start && now < endOfDay(Math.max(meeting.start, plan.start)))
      this.notifyInformed(meeting, participants, `改到 ${formatDate(plan.start, 'MM-DD HH:mm')}`)
    if (isUpcoming(meeting, now)) this.notifyInformed(meeting, leftIds, '已不需要您参加')
    // If the start has changed, participants without an invitation get one: earlier versions sent none.
    this.invite(meetingId, plan.start ? [] : meeting.participants)
    return meetingId
  }

  private create(user: SessionUser, form: Omit<MeetingForm, 'meetingId'>) {
    const { meetingType, id: phoneId } = form
    const { companyId, userId: ownerId } = user
    const existing = phoneId && this.records.find({ ownerId, where: { phoneId } })
    if (existing) return existing.id
    const id = newId()
    const metadata = { companyId, ownerId, createdAt: this.services.now() }
    const { remark, attachmentText, aiAttachmentText } = form
    this.texts.insert(
      {
        remark: remark ?? '',
        attachmentText: attachmentText ?? '',
        aiAttachmentText: aiAttachmentText ?? '',
      },
      metadata,
      textsIdOf(id),
    )
    const isMemo = meetingType === 2
    const start = (!isMemo && toTimestamp(form.stime)) || this.services.now()
    const plan: StoredMeeting = {
      meetingName: `${dateFormats(start).zhMdHHmm}的${isMemo ? '备忘录' : '会议'}`,
      meetingType,
      status: isMemo ? 2 : 0,
      start,
      reminderStartTime: '',
      participants: [],
      phoneId,
      place: 0,
      reminded: [],
      recorder: '',
      recordedBy: isMemo ? [ownerId] : [],
      recordings: [],
      unwritten: 0,
      ...this.toMeetingFields(user, form),
    }
    this.records.insert({ ...plan, place: this.schedule(id, plan) }, metadata, id)
    this.invite(id)
    return id
  }

  private toMeetingFields(
    { companyId }: SessionUser,
    { meetingName, stime, reminderStartTime, joinPersonList }: Omit<MeetingForm, 'meetingId'>,
    meeting?: Stored<StoredMeeting>,
  ): Partial<StoredMeeting> {
    const plan: Partial<StoredMeeting> = {}
    if (meetingName) plan.meetingName = meetingName
    if (typeof reminderStartTime === 'number' || reminderStartTime === '')
      plan.reminderStartTime = reminderStartTime
    const start = toTimestamp(stime)
    if (meeting?.meetingType === 1 && start && start !== meeting.start) {
      const informed = [...new Set([...(meeting.informed ?? []), ...meeting.reminded])]
      Object.assign(plan, { start, reminded: [], informed })
    }
    if (joinPersonList) {
      const participants = [...new Set(joinPersonList.map(({ id }) => id))]
      const previousIds = new Set(meeting?.participants)
      const addedIds = participants.filter(id => !previousIds.has(id))
      // Only new participants are checked: the others may have left the company since.
      this.services.people.checkColleagues('参会人', addedIds, companyId)
      plan.participants = participants
      // Participants who are removed and added again are invited and reminded anew.
      const staying = new Set([meeting?.createId, ...participants])
      const stays = (id: string) => staying.has(id)
      const { reminded = [], informed = [] } = { ...meeting, ...plan }
      Object.assign(plan, { reminded: reminded.filter(stays), informed: informed.filter(stays) })
    }
    return plan
  }

  /** Returns the texts that the form changes, merged with what others have written in the meantime. */
  private mergeWritten(id: string, { before, ...form }: Omit<MeetingForm, 'meetingId'>) {
    const { arrivals = [], ...current } = this.textsOf(id)
    const texts: Partial<MeetingTexts> = {}
    for (const name of ['remark', 'attachmentText', 'aiAttachmentText'] as const) {
      const text = form[name] ?? current[name]
      const start = before[name] ?? undefined
      if (text === current[name]) continue
      const merged =
        name === 'attachmentText'
          ? mergeTranscripts(current[name], text, start, arrivals)
          : mergeTexts(current[name], text, start)
      // Merging could make the text longer with every save. Transcripts of recordings are added without this limit.
      if (merged.length > maxMeetingTextLength && merged.length > current[name].length)
        throw new Refused('内容过长，请删减后重试')
      texts[name] = merged
    }
    return texts
  }

  /** Adds words, which searches find after the next save of the meeting. */
  addToTranscript(id: string, entry: TranscriptEntry) {
    const { attachmentText, arrivals = [] } = this.textsOf(id)
    this.texts.change(textsIdOf(id), {
      attachmentText: insertWords(attachmentText, entry),
      ...(entry.line && { arrivals: [...arrivals, entry] }),
    })
  }

  list({ userId }: SessionUser, { status, meetingType, meetingName, ...page }: MeetingsQuery) {
    const filter: Filter<StoredMeeting> = {
      people: { person: userId, role: 'member', state: status },
      where: { meetingType, meetingName: { contains: meetingName } },
    }
    return this.records.lazyPage(page, filter, this.toRow)
  }

  get(user: SessionUser, id: string, serverAddress: string): Meeting {
    const meeting = this.find(user, id)
    const people = this.services.people.usersById(meeting.participants)
    const { remark, attachmentText, aiAttachmentText } = this.textsOf(id)
    return {
      ...this.toRow(meeting),
      ...{ remark, attachmentText, aiAttachmentText },
      awaitsWords: meeting.unwritten > 0 && !!this.services.settings.speechServiceUrl,
      attachment: meeting.recordings.map(({ path }) => serverAddress + path).join(),
      participatesList: meeting.participants.flatMap(person => {
        const user = people.get(person)
        if (!user) return []
        const { userId, nickName: name, avatar, userCode: code } = user
        return { id: userId, name, avatar, code, type: 3 as const }
      }),
    }
  }

  private toRow = (meeting: Stored<StoredMeeting>): MeetingRow => ({
    meetingId: meeting.id,
    meetingName: meeting.meetingName,
    meetingType: meeting.meetingType,
    stime: new Date(meeting.start).toISOString(),
    reminderStartTime: meeting.reminderStartTime,
    createId: meeting.createId,
    createBy: this.services.people.nameOf(meeting.createId),
    createTime: formatDate(meeting.createdAt),
    status: meeting.status,
  })

  remove(user: SessionUser, id: string) {
    const meeting = this.find(user, id)
    const { createId, status } = meeting
    if (createId !== user.userId) throw new Refused('只有主持人可以取消会议')
    if (status !== 0) throw new Refused('会议已开始，不能取消')
    if (isUpcoming(meeting, this.services.now())) this.notifyInformed(meeting, meeting.participants, '已取消')
    for (const kind of Object.values(meetingJobs)) this.services.jobQueue.schedule(kind, id)
    this.texts.remove(textsIdOf(id))
    this.records.remove(id)
  }

  /** Sends news about the meeting to `people`, if they were invited or reminded. */
  private notifyInformed(meeting: Stored<StoredMeeting>, people: string[], news: string) {
    const { createId, meetingName, start, reminded, informed = [] } = meeting
    const informedIds = new Set([...reminded, ...informed])
    this.services.chat.write(
      people.filter(person => person !== createId && informedIds.has(person)),
      `${formatDate(start, 'MM-DD HH:mm')} 的会议“${meetingName}”${news}`,
    )
  }

  /** Invites the participants of a meeting that isn't over, except `exceptIds` and people who were invited before. */
  private invite(id: string, exceptIds: string[] = []) {
    const now = this.services.now()
    const meeting = this.records.get(id)!
    const { createId, participants, status, start, reminderStartTime, informed = [] } = meeting
    if (status === 2 || now >= endOfDay(start)) return
    const omittedIds = new Set([createId, ...informed, ...exceptIds])
    const invitedIds = participants.filter(person => !omittedIds.has(person))
    // An invitation that is sent after the reminder was due counts as the reminder.
    const isReminder = reminderStartTime && now >= start - reminderStartTime * minute
    this.sendCard(meeting, invitedIds, isReminder ? 'reminded' : 'informed')
  }

  private remind(id: string) {
    const meeting = this.records.get(id)
    // Meetings that began less than a minute ago still get their reminder.
    if (meeting?.status !== 0 || this.services.now() >= meeting.start + minute) return
    this.sendCard(meeting, memberIdsOf(meeting), 'reminded')
  }

  /** Sends the meeting's card to members who were not reminded of this start time, and adds them to `list`. */
  private sendCard(meeting: Stored<StoredMeeting>, members: string[], list: 'reminded' | 'informed') {
    const { chat, people } = this.services
    const { id, meetingName, companyId, createId, start } = meeting
    const reminded = new Set(meeting.reminded)
    const to = people.accounts
      .ids({ companyId, where: { id: members, gone: false, visitor: false } })
      .filter(person => !reminded.has(person))
    if (!to.length) return
    this.records.change(meeting, { [list]: [...(meeting[list] ?? []), ...to] })
    const data = { meetingId: id, meetingName, createBy: people.nameOf(createId), stime: formatDate(start) }
    chat.notify({ to, description: 'meeting_remind', data })
  }
}

export const meetingsOf = defineDomain(services => new Meetings(services))
