import { randomBytes } from 'node:crypto'
import type { Meeting, MeetingRow } from '../../src/api/records/meetings'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate, transformDate } from '../../src/app/dates'
import { minute, momentOf } from '../../src/app/moments'
import { Refused } from '../answers'
import { newId, Records, type Stored } from '../records'
import { textOfHtml } from '../search'
import { domain, type Services } from '../services'
import { bothTexts } from './bothTexts'
import type { MeetingForm, MeetingsQuery } from './requests'

interface Recording {
  /** As the phone called it: its start and a random part. */
  name: string
  path: string
  /** What was said stands in the transcript. */
  isWritten?: true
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
  /** Who knows of this start. */
  reminded: string[]
  /** The session whose phone records. */
  recorder: string
  recordedBy: string[]
  /** In the order in which they began. */
  recordings: Recording[]
  /** How many recordings the transcript lacks. */
  unwritten: number
}

/** They are long: lists do without them. */
type Texts = Pick<Meeting, 'remark' | 'attachmentText' | 'aiAttachmentText'>

const textsIdOf = (id: string) => `${id}-texts`

/** So long it counts as recording without a word from the phone. */
const longestRecording = 15 * minute
/** Phones ask for the transcript after their uploads, unless their line goes. */
const transcriptPause = minute

const dayEnd = (moment: number) => new Date(moment).setHours(24, 0, 0, 0)

/** More than any two moments. */
const far = 1e14
/** What runs; then what has not begun, the next one first; then the latest start first. */
function placeOf({ status, start }: Pick<Plan, 'status' | 'start'>, now: number) {
  if (status === 1 || status === 3) return far + start
  return status === 0 && now < dayEnd(start) ? far - start : start
}

const membersOf = ({ createId, participants }: Stored<Plan>) => [...new Set([createId, ...participants])]

const agendaOf = { reminder: 'meeting-reminder', day: 'meeting-day', recorder: 'meeting-recorder' }
export const transcriptEntry = 'meeting-transcript'

/** What a company's people meet about. Whoever asks is the first argument. */
export class Meetings {
  readonly records
  private readonly texts

  constructor(
    private readonly services: Pick<
      Services,
      'db' | 'now' | 'people' | 'access' | 'agenda' | 'chat' | 'sessions'
    >,
  ) {
    const { db, access, agenda } = services
    this.texts = new Records<Texts>(db, 'meeting-texts')
    this.records = new Records<Plan>(db, 'meeting', {
      fields: ['meetingName', 'meetingType', 'status', 'unwritten', 'phoneId'],
      people: meeting => membersOf(meeting).map(person => ({ person, role: 'member' })),
      place: ({ place }) => place,
      texts: meeting => {
        const { remark, aiAttachmentText, attachmentText } = this.textsOf(meeting.id)
        return [meeting.meetingName, textOfHtml(remark), textOfHtml(aiAttachmentText), attachmentText]
      },
    })
    access.add('meeting', {
      find: id => this.records.get(id.replace(/-texts$/, '')),
      read: (meeting, { userId }) => membersOf(meeting).includes(userId),
      change: ({ createId }, { userId }) => createId === userId,
    })
    agenda.on(agendaOf.reminder, id => this.remind(id))
    agenda.on(agendaOf.day, id => void (this.records.get(id) && this.keep(id, {})))
    agenda.on(agendaOf.recorder, id => {
      if (this.records.get(id)?.status === 3) this.keep(id, { status: 1, recorder: '' })
    })
  }

  textsOf = (id: string): Texts =>
    this.texts.get(textsIdOf(id)) ?? { remark: '', attachmentText: '', aiAttachmentText: '' }

  private find({ userId }: SessionUser, id: string) {
    const meeting = this.records.get(id)
    if (!meeting || !membersOf(meeting).includes(userId)) throw new Refused('该会议不存在或您未参加')
    return meeting
  }

  /** Sets what is to happen to a meeting by itself. Yields its place in lists. */
  private schedule(id: string, { status, start, reminderStartTime }: Plan) {
    const { agenda, now } = this.services
    const isPlanned = status === 0
    agenda.set(
      agendaOf.reminder,
      id,
      isPlanned && reminderStartTime ? start - reminderStartTime * minute : undefined,
    )
    agenda.set(agendaOf.day, id, isPlanned && now() < dayEnd(start) ? dayEnd(start) : undefined)
    if (status !== 3) agenda.set(agendaOf.recorder, id)
    return placeOf({ status, start }, now())
  }

  private keep(id: string, fields: Partial<Plan>) {
    const place = this.schedule(id, { ...this.records.get(id)!, ...fields })
    this.records.change(id, { ...fields, place })
  }

  /** The phone that records has said so. */
  private hearRecorder(id: string) {
    this.services.agenda.set(agendaOf.recorder, id, this.services.now() + longestRecording)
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
    this.keep(meetingId, { ...(isHost && this.plan(user, form, meeting)), ...ended })
    return meetingId
  }

  private create(user: SessionUser, form: Omit<MeetingForm, 'meetingId'>) {
    const { meetingType, id: phoneId } = form
    const { companyId: company, userId: owner } = user
    const known = phoneId && this.records.find({ owner, where: { phoneId } })
    if (known) return known.id
    const id = newId()
    const origin = { company, owner, at: this.services.now() }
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
    const start = (!isMemo && momentOf(form.stime)) || this.services.now()
    const plan: Plan = {
      meetingName: `${transformDate(start).zhMdHHmm}的${isMemo ? '备忘录' : '会议'}`,
      meetingType,
      status: isMemo ? 2 : 0,
      start,
      reminderStartTime: '',
      participants: [],
      phoneId,
      place: 0,
      reminded: [],
      recorder: '',
      recordedBy: isMemo ? [owner] : [],
      recordings: [],
      unwritten: 0,
      ...this.plan(user, form),
    }
    this.records.insert({ ...plan, place: this.schedule(id, plan) }, origin, id)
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
    const start = momentOf(stime)
    if (meeting && meeting.meetingType === 1 && start && start !== meeting.start)
      Object.assign(plan, { start, reminded: [] })
    if (joinPersonList) {
      const participants = [...new Set(joinPersonList.map(({ id }) => id))]
      const added = participants.filter(id => !meeting?.participants.includes(id))
      // Who has left since stays in the list.
      this.services.people.checkColleagues('参会人', added, companyId)
      plan.participants = participants
    }
    return plan
  }

  /** The texts that a form changes, with what others have written since its writer began. */
  private written(id: string, form: Omit<MeetingForm, 'meetingId'>) {
    const now = this.textsOf(id)
    const texts: Partial<Texts> = {}
    for (const name of ['remark', 'attachmentText', 'aiAttachmentText'] as const) {
      const text = form[name] ?? now[name]
      if (text !== now[name])
        texts[name] = bothTexts(
          now[name],
          text,
          form.before[name] ?? undefined,
          name === 'attachmentText' ? '\n' : '',
        )
    }
    return texts
  }

  list({ userId }: SessionUser, { status, meetingType, meetingName, ...page }: MeetingsQuery) {
    const { list, total } = this.records.page(page, {
      people: { person: userId, role: 'member' },
      where: { status, meetingType, meetingName: { contains: meetingName } },
    })
    const hosts = this.services.people.usersById(list.map(({ createId }) => createId))
    return { list: list.map(meeting => this.shown(meeting, hosts)), total }
  }

  open(user: SessionUser, id: string, serverAddress: string): Meeting {
    const meeting = this.find(user, id)
    const people = this.services.people.usersById(membersOf(meeting))
    return {
      ...this.shown(meeting, people),
      ...this.textsOf(id),
      attachment: meeting.recordings.map(({ path }) => serverAddress + path).join(),
      participatesList: meeting.participants.flatMap(person => {
        const user = people.get(person)
        if (!user) return []
        const { userId, nickName: name, avatar, userCode: code } = user
        return { id: userId, name, avatar, code, type: 3 as const }
      }),
    }
  }

  private shown(meeting: Stored<Plan>, people: ReadonlyMap<string, SessionUser>): MeetingRow {
    const { createId } = meeting
    return {
      meetingId: meeting.id,
      meetingName: meeting.meetingName,
      meetingType: meeting.meetingType,
      stime: new Date(meeting.start).toISOString(),
      reminderStartTime: meeting.reminderStartTime,
      createId,
      createBy: people.get(createId)?.nickName ?? '',
      createTime: formatDate(meeting.createdAt),
      status: meeting.status,
    }
  }

  remove(user: SessionUser, id: string) {
    const { createId, status } = this.find(user, id)
    if (createId !== user.userId) throw new Refused('只有主持人可以取消会议')
    if (status !== 0) throw new Refused('会议已开始，不能取消')
    for (const kind of Object.values(agendaOf)) this.services.agenda.set(kind, id)
    this.texts.remove(textsIdOf(id))
    this.records.remove(id)
  }

  /** 1 begins the meeting, or ends this phone's recording; 3 is for one phone at a time. */
  setStatus(user: SessionUser, session: string, id: string, status: 1 | 3) {
    const meeting = this.find(user, id)
    // Whoever has signed out records no more, and may be back with another session.
    const isOthers =
      meeting.status === 3 && meeting.recorder !== session && this.services.sessions.isOpen(meeting.recorder)
    if (status === 1) {
      // Late ones change nothing.
      if (meeting.status !== 2 && !isOthers) this.keep(id, { status: 1, recorder: '' })
      return
    }
    if (meeting.status === 2) throw new Refused('会议已结束')
    if (meeting.status === 0) throw new Refused('会议尚未开始')
    if (isOthers) throw new Refused('当前正在录音，请等待其他人结束后在进行录音')
    const recordedBy = [...new Set([...meeting.recordedBy, user.userId])]
    this.keep(id, { status: 3, recorder: session, recordedBy })
    this.hearRecorder(id)
  }

  /** Whoever has recorded something brings it also after the end, or when they are no more invited. */
  private findForRecorder(user: SessionUser, id: string) {
    const meeting = this.records.get(id)
    if (meeting?.recordedBy.includes(user.userId)) return meeting
    const open = this.find(user, id)
    if (open.status === 0 || open.status === 2) throw new Refused('会议未在进行，不能上传录音')
    return open
  }

  /** Yields whether the recording is new. */
  addRecording(user: SessionUser, session: string, id: string, fileName: string, path: string) {
    const meeting = this.findForRecorder(user, id)
    const name =
      /^\d{13}-\w{1,40}(?=\.\w+$)/.exec(fileName)?.[0] ??
      `${this.services.now()}-${randomBytes(8).toString('hex')}`
    const { recordings } = meeting
    const isNew = !recordings.some(recording => recording.name === name)
    if (isNew) {
      const all = [...recordings, { name, path }].sort((one, other) => (one.name < other.name ? -1 : 1))
      this.records.change(id, { recordings: all, unwritten: meeting.unwritten + 1 })
      this.services.agenda.set(transcriptEntry, id, this.services.now() + transcriptPause)
    }
    if (meeting.status === 3 && meeting.recorder === session) this.hearRecorder(id)
    return isNew
  }

  /** Has the recordings written down that are not yet. */
  writeDown(user: SessionUser, id: string) {
    if (this.findForRecorder(user, id).unwritten)
      this.services.agenda.set(transcriptEntry, id, this.services.now())
  }

  /** Adds the words of a recording. What stands there may have been corrected. */
  addWords(id: string, name: string, words: string) {
    const { recordings, unwritten } = this.records.get(id)!
    const { attachmentText } = this.textsOf(id)
    this.texts.change(textsIdOf(id), {
      attachmentText: [attachmentText, words].filter(Boolean).join('\n'),
    })
    this.records.change(id, {
      recordings: recordings.map(one => (one.name === name ? { ...one, isWritten: true } : one)),
      unwritten: unwritten - 1,
    })
  }

  private remind(id: string) {
    const { now, chat, people } = this.services
    const meeting = this.records.get(id)
    // A meeting that is planned for this minute begins now.
    if (meeting?.status !== 0 || now() >= meeting.start + minute) return
    const { meetingName, companyId, createId, start, reminded } = meeting
    const to = people.accounts
      .ids({ company: companyId, where: { id: membersOf(meeting), gone: false, visitor: false } })
      .filter(person => !reminded.includes(person))
    if (!to.length) return
    this.records.change(id, { reminded: [...reminded, ...to] })
    const data = JSON.stringify({
      meetingId: id,
      meetingName,
      createBy: people.user(createId)!.nickName,
      stime: formatDate(start),
    })
    chat.notify({
      to: people.users(to).map(({ userCode }) => userCode),
      description: 'meeting_remind',
      data,
      text: `会议提醒：${meetingName}，${formatDate(start, 'HH:mm')} 开始`,
    })
  }
}

export const meetingsOf = domain(services => new Meetings(services))
