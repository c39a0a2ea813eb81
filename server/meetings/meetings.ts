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
  /** As the phone called it: its start and a random part. */
  name: string
  path: string
  /** What the transcript calls it. It stays, also when an earlier one arrives late. */
  number: number
  /** Its words, or that there are none, stand in the transcript. */
  isWritten?: true
  /** Holds the place of its words there. */
  line?: string
  /** When the speech service did not answer for the first time. */
  missedAt?: number
}

/** Whoever plans it is its host. */
interface Plan extends Pick<Meeting, 'meetingName' | 'meetingType' | 'status'> {
  /** Milliseconds since the epoch. */
  start: number
  reminderStartTime: number | ''
  /** Each person here is a `userId`. */
  participants: string[]
  /** The id that the phone gave to a memo. */
  phoneId: string
  /** Lists go by it, the greatest first. */
  place: number
  /** Recipients of the reminder for this start. */
  reminded: string[]
  /** Recipients of the invitation, or of a reminder for an earlier start. */
  informed?: string[]
  /** The session whose phone records. */
  recorder: string
  recordedBy: string[]
  /** In the order in which they began. */
  recordings: Recording[]
  /** How many recordings the transcript lacks. */
  unwritten: number
}

/** They are long: lists do without them. */
interface Texts extends Pick<Meeting, 'remark' | 'attachmentText' | 'aiAttachmentText'> {
  /** What has taken the place of lines in the transcript: somebody may still write in one with these lines. */
  arrivals?: TranscriptEntry[]
}

const textsIdOf = (id: string) => `${id}-texts`

export const endOfDay = (moment: number) => new Date(moment).setHours(24, 0, 0, 0)

/** It may still be held. */
const isToCome = ({ status, start }: Pick<Plan, 'status' | 'start'>, now: number) =>
  status === 0 && now < endOfDay(start)

/** More than any two moments. */
const far = 1e14
/** What runs today; then what has not begun, the next one first; then the latest start first. */
function placeOf(plan: Pick<Plan, 'status' | 'start'>, now: number) {
  const { status, start } = plan
  if (status === 1 || status === 3) return far + start
  return isToCome(plan, now) ? far - start : start
}

const membersOf = ({ createId, participants }: Stored<Plan>) => [...new Set([createId, ...participants])]

export const meetingJobs = { reminder: 'meeting-reminder', day: 'meeting-day' }

/** What a company's people meet about. Whoever asks is the first argument. */
export class Meetings {
  readonly records
  private readonly texts

  constructor(private readonly services: Services) {
    const { db, access, jobQueue } = services
    this.texts = new Records<Texts>(db, 'meeting-texts', { isUnlimited: true })
    this.records = new Records<Plan>(db, 'meeting', {
      fields: ['meetingName', 'meetingType', 'status', 'start', 'unwritten', 'phoneId'],
      people: meeting =>
        membersOf(meeting).map(person => ({ person, role: 'member', state: meeting.status })),
      sortKey: ({ place }) => place,
      searchTexts: meeting => {
        const { remark, aiAttachmentText, attachmentText } = this.textsOf(meeting.id)
        return [meeting.meetingName, textOfHtml(remark), textOfHtml(aiAttachmentText), attachmentText]
      },
    })
    access.add('meeting', {
      find: id => this.records.get(id.replace(/-texts$/, '')),
      read: (meeting, { userId }) => membersOf(meeting).includes(userId),
      change: ({ createId }, { userId }) => createId === userId,
    })
    inherit(services, '会议', this.records, { openRecords: { where: { status: [0, 1, 3] } } })
    jobQueue.on(meetingJobs.reminder, id => this.remind(id))
    jobQueue.on(meetingJobs.day, id => {
      const meeting = this.records.get(id)
      if (meeting?.status === 3) this.keep(id, {})
      // Nobody has held it, or ended it.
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

  textsOf = (id: string): Texts =>
    this.texts.get(textsIdOf(id)) ?? { remark: '', attachmentText: '', aiAttachmentText: '' }

  find({ userId }: SessionUser, id: string) {
    const meeting = this.records.get(id)
    if (!meeting || !membersOf(meeting).includes(userId)) throw new Refused('该会议不存在或您未参加')
    return meeting
  }

  /** Sets what is to happen to a meeting by itself. Yields its place in lists. */
  private schedule(id: string, { status, start, reminderStartTime }: Plan) {
    const { jobQueue, now } = this.services
    const isPlanned = status === 0
    const lastDay = isPlanned ? endOfDay(start) : endOfDay(now())
    jobQueue.schedule(
      meetingJobs.reminder,
      id,
      isPlanned && reminderStartTime ? start - reminderStartTime * minute : undefined,
    )
    jobQueue.schedule(meetingJobs.day, id, status !== 2 && now() < lastDay ? lastDay : undefined)
    return placeOf({ status, start }, now())
  }

  keep(id: string, fields: Partial<Plan>) {
    const place = this.schedule(id, { ...this.records.get(id)!, ...fields })
    this.records.change(id, { ...fields, place })
  }

  save(user: SessionUser, { meetingId, ...form }: MeetingForm) {
    if (!meetingId) return this.create(user, form)
    const meeting = this.find(user, meetingId)
    const isHost = meeting.createId === user.userId
    const { remark, ...hostsTexts } = this.written(meetingId, form)
    if (meeting.status === 2 && !isHost && remark !== undefined)
      throw new Refused('会议已结束，只有主持人可以修改')
    const ended = form.status === 2 && { status: 2 as const, recorder: '' }
    // Searches read the texts with the meeting: it is saved after them.
    this.texts.change(textsIdOf(meetingId), {
      ...(remark !== undefined && { remark }),
      ...(isHost && hostsTexts),
    })
    const plan = isHost ? this.plan(user, form, meeting) : {}
    this.keep(meetingId, { ...plan, ...ended })
    const { participants = meeting.participants } = plan
    const staying = new Set(participants)
    const left = meeting.participants.filter(person => !staying.has(person))
    const now = this.services.now()
    if (plan.start && now < endOfDay(Math.max(meeting.start, plan.start)))
      this.tellReminded(meeting, participants, `改到 ${formatDate(plan.start, 'MM-DD HH:mm')}`)
    if (isToCome(meeting, now)) this.tellReminded(meeting, left, '已不需要您参加')
    // A new start also concerns participants without an invitation: earlier versions sent none.
    this.invite(meetingId, plan.start ? [] : meeting.participants)
    return meetingId
  }

  private create(user: SessionUser, form: Omit<MeetingForm, 'meetingId'>) {
    const { meetingType, id: phoneId } = form
    const { companyId, userId: ownerId } = user
    const known = phoneId && this.records.find({ ownerId, where: { phoneId } })
    if (known) return known.id
    const id = newId()
    const origin = { companyId, ownerId, createdAt: this.services.now() }
    const { remark, attachmentText, aiAttachmentText } = form
    this.texts.insert(
      {
        remark: remark ?? '',
        attachmentText: attachmentText ?? '',
        aiAttachmentText: aiAttachmentText ?? '',
      },
      origin,
      textsIdOf(id),
    )
    const isMemo = meetingType === 2
    const start = (!isMemo && toTimestamp(form.stime)) || this.services.now()
    const plan: Plan = {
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
      ...this.plan(user, form),
    }
    this.records.insert({ ...plan, place: this.schedule(id, plan) }, origin, id)
    this.invite(id)
    return id
  }

  /** What a form says of the plan. */
  private plan(
    { companyId }: SessionUser,
    { meetingName, stime, reminderStartTime, joinPersonList }: Omit<MeetingForm, 'meetingId'>,
    meeting?: Stored<Plan>,
  ): Partial<Plan> {
    const plan: Partial<Plan> = {}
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
      const former = new Set(meeting?.participants)
      const added = participants.filter(id => !former.has(id))
      // Who has left since stays in the list.
      this.services.people.checkColleagues('参会人', added, companyId)
      plan.participants = participants
      // Participants who are removed and added again are invited and reminded anew.
      const staying = new Set([meeting?.createId, ...participants])
      const stays = (id: string) => staying.has(id)
      const { reminded = [], informed = [] } = { ...meeting, ...plan }
      Object.assign(plan, { reminded: reminded.filter(stays), informed: informed.filter(stays) })
    }
    return plan
  }

  /** The texts that a form changes, with what others have written since its writer began. */
  private written(id: string, { before, ...form }: Omit<MeetingForm, 'meetingId'>) {
    const { arrivals = [], ...now } = this.textsOf(id)
    const texts: Partial<Texts> = {}
    for (const name of ['remark', 'attachmentText', 'aiAttachmentText'] as const) {
      const text = form[name] ?? now[name]
      const start = before[name] ?? undefined
      if (text === now[name]) continue
      const both =
        name === 'attachmentText'
          ? mergeTranscripts(now[name], text, start, arrivals)
          : mergeTexts(now[name], text, start)
      // It would grow with every save. Recorded words are always added.
      if (both.length > maxMeetingTextLength && both.length > now[name].length)
        throw new Refused('内容过长，请删减后重试')
      texts[name] = both
    }
    return texts
  }

  /** Searches find it once the meeting itself is saved. */
  addToTranscript(id: string, arrival: TranscriptEntry) {
    const { attachmentText, arrivals = [] } = this.textsOf(id)
    this.texts.change(textsIdOf(id), {
      attachmentText: insertWords(attachmentText, arrival),
      ...(arrival.line && { arrivals: [...arrivals, arrival] }),
    })
  }

  list({ userId }: SessionUser, { status, meetingType, meetingName, ...page }: MeetingsQuery) {
    const filter: Filter<Plan> = {
      people: { person: userId, role: 'member', state: status },
      where: { meetingType, meetingName: { contains: meetingName } },
    }
    return this.records.lazyPage(page, filter, this.shown)
  }

  get(user: SessionUser, id: string, serverAddress: string): Meeting {
    const meeting = this.find(user, id)
    const people = this.services.people.usersById(meeting.participants)
    const { remark, attachmentText, aiAttachmentText } = this.textsOf(id)
    return {
      ...this.shown(meeting),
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

  private shown = (meeting: Stored<Plan>): MeetingRow => ({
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
    if (isToCome(meeting, this.services.now())) this.tellReminded(meeting, meeting.participants, '已取消')
    for (const kind of Object.values(meetingJobs)) this.services.jobQueue.schedule(kind, id)
    this.texts.remove(textsIdOf(id))
    this.records.remove(id)
  }

  /** Informs those who were invited or reminded: they would come at the former time. */
  private tellReminded(meeting: Stored<Plan>, people: string[], what: string) {
    const { createId, meetingName, start, reminded, informed = [] } = meeting
    const knowing = new Set([...reminded, ...informed])
    this.services.chat.write(
      people.filter(person => person !== createId && knowing.has(person)),
      `${formatDate(start, 'MM-DD HH:mm')} 的会议“${meetingName}”${what}`,
    )
  }

  /** Invites the participants of a meeting that is not over, except `others` and those who were invited before. */
  private invite(id: string, others: string[] = []) {
    const now = this.services.now()
    const meeting = this.records.get(id)!
    const { createId, participants, status, start, reminderStartTime, informed = [] } = meeting
    if (status === 2 || now >= endOfDay(start)) return
    const omitted = new Set([createId, ...informed, ...others])
    const invited = participants.filter(person => !omitted.has(person))
    // An invitation that is sent when the reminder is due replaces it.
    const isReminder = reminderStartTime && now >= start - reminderStartTime * minute
    this.sendCard(meeting, invited, isReminder ? 'reminded' : 'informed')
  }

  private remind(id: string) {
    const meeting = this.records.get(id)
    // A meeting that is planned for this minute begins now.
    if (meeting?.status !== 0 || this.services.now() >= meeting.start + minute) return
    this.sendCard(meeting, membersOf(meeting), 'reminded')
  }

  /** Sends the card to members who have not been reminded of this start, and adds them to `list`. */
  private sendCard(meeting: Stored<Plan>, members: string[], list: 'reminded' | 'informed') {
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
