import { randomBytes } from 'node:crypto'
import type { SessionUser } from '../../src/api/records/session'
import { minute } from '../../src/app/formatting/dateMath'
import { Refused } from '../http/responses'
import { defineDomain, type Services } from '../services'
import { meetingsOf, type Meetings, type Recording } from './meetings'
import type { StatusForm } from './requests'
import { placeholderLine } from './transcript'

/** So long a phone counts as recording without a word, in its own pauses: one that is dead must not hold up others. */
const mostPauses = 4
/** Phones of earlier versions don't say how long their pauses are: ten minutes. */
const longestSilence = 15 * minute
/** Phones ask for the transcript after their uploads, unless their line goes. */
const transcriptPause = minute

const recorderEntry = 'meeting-recorder'
export const transcriptJob = 'meeting-transcript'

/** Who records a meeting, and what came of it. Whoever asks is the first argument. */
export class Recordings {
  constructor(
    private readonly services: Pick<Services, 'now' | 'jobQueue' | 'sessions'>,
    private readonly meetings: Meetings,
  ) {
    services.jobQueue.on(recorderEntry, id => {
      if (meetings.records.get(id)?.status === 3) meetings.keep(id, { status: 1, recorder: '' })
    })
  }

  private hear({ meetingId, every }: StatusForm) {
    const silence = every ? mostPauses * every * 1000 : longestSilence
    this.services.jobQueue.schedule(recorderEntry, meetingId, this.services.now() + silence)
  }

  /** Who records ends that also when they are no more invited. */
  private findFor(user: SessionUser, session: string, { meetingId, status }: StatusForm) {
    const meeting = this.meetings.records.get(meetingId)
    return status === 1 && session && meeting?.recorder === session
      ? meeting
      : this.meetings.find(user, meetingId)
  }

  /** Whether a phone that records has only said so again: then there is nothing to save, and nobody to tell. */
  isStillRecording(user: SessionUser, session: string, form: StatusForm) {
    const { status, recorder } = this.findFor(user, session, form)
    const isRepeated = form.status === 3 && status === 3 && recorder === session
    if (isRepeated) this.hear(form)
    return isRepeated
  }

  /** 1 begins the meeting, or ends this phone's recording; 3 is for one phone at a time. */
  setStatus(user: SessionUser, session: string, form: StatusForm) {
    const { meetingId: id } = form
    const meeting = this.findFor(user, session, form)
    // Whoever has signed out records no more, and may be back with another session.
    const isOthers =
      meeting.status === 3 && meeting.recorder !== session && this.services.sessions.isValid(meeting.recorder)
    if (form.status === 1) {
      // Late ones change nothing.
      if (meeting.status !== 2 && !isOthers) this.meetings.keep(id, { status: 1, recorder: '' })
      return
    }
    if (meeting.status === 2) throw new Refused('会议已结束')
    if (meeting.status === 0) throw new Refused('会议尚未开始')
    if (isOthers) throw new Refused('当前正在录音，请等待其他人结束后在进行录音')
    const recordedBy = [...new Set([...meeting.recordedBy, user.userId])]
    this.meetings.keep(id, { status: 3, recorder: session, recordedBy })
    this.hear(form)
  }

  /** Whoever has recorded something brings it also after the end, or when they are no more invited. */
  private findForRecorder(user: SessionUser, id: string) {
    const meeting = this.meetings.records.get(id)
    if (meeting?.recordedBy.includes(user.userId)) return meeting
    const open = this.meetings.find(user, id)
    if (open.status === 0 || open.status === 2) throw new Refused('会议未在进行，不能上传录音')
    return open
  }

  /** Yields whether the recording is new. */
  add(user: SessionUser, id: string, fileName: string, path: string) {
    const meeting = this.findForRecorder(user, id)
    const name =
      /^\d{13}-\w{1,40}(?=\.\w+$)/.exec(fileName)?.[0] ??
      `${this.services.now()}-${randomBytes(8).toString('hex')}`
    const { recordings } = meeting
    const isNew = !recordings.some(recording => recording.name === name)
    if (isNew) {
      const all = [...recordings, { name, path, number: recordings.length + 1 }]
      all.sort((one, other) => (one.name < other.name ? -1 : 1))
      this.meetings.records.change(id, { recordings: all, unwritten: meeting.unwritten + 1 })
      this.services.jobQueue.schedule(transcriptJob, id, this.services.now() + transcriptPause)
    }
    return isNew
  }

  /** Has the recordings written down that are not yet. */
  transcribeNow(user: SessionUser, id: string) {
    if (this.findForRecorder(user, id).unwritten)
      this.services.jobQueue.schedule(transcriptJob, id, this.services.now())
  }

  /** Those of a meeting whose words are to come. */
  untranscribedOf = (id: string) =>
    this.meetings.records.get(id)?.recordings.filter(({ isWritten }) => !isWritten) ?? []

  untranscribedMeetingIds = () => this.meetings.records.ids({ where: { unwritten: { from: 1 } } })

  /** A line says what the words of a recording wait for. */
  writePlaceholder(id: string, { name, number, line }: Recording, problem: string, missedAt?: number) {
    const fresh = line ?? placeholderLine(number, problem)
    if (!line) this.meetings.addToTranscript(id, { words: fresh })
    this.change(id, name, { line: fresh, missedAt })
  }

  /** The words of a recording, or why there are none, come where its line stands. */
  writeTranscript(id: string, { name, number, line }: Recording, words: string, problem: string) {
    this.meetings.addToTranscript(id, { line, words: words || placeholderLine(number, problem) })
    this.change(id, name, { isWritten: true })
  }

  private change(id: string, name: string, fields: Partial<Recording>) {
    const recordings = this.meetings.records
      .get(id)!
      .recordings.map(one => (one.name === name ? { ...one, ...fields } : one))
    const unwritten = recordings.filter(({ isWritten }) => !isWritten).length
    this.meetings.records.change(id, { recordings, unwritten })
  }
}

export const recordingsOf = defineDomain(services => new Recordings(services, meetingsOf(services)))
