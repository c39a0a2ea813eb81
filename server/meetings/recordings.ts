import { randomBytes } from 'node:crypto'
import type { SessionUser } from '../../src/api/records/session'
import { minute } from '../../src/app/formatting/dateMath'
import { Refused } from '../http/responses'
import { defineDomain, type Services } from '../services'
import { meetingsOf, type Meetings, type Recording } from './meetings'
import type { StatusForm } from './requests'
import { placeholderLine } from './transcript'

/** A phone that misses this many updates no longer counts as recording, so other phones can record. */
const maxMissedUpdates = 4
/** Phones with earlier versions of the app send an update every ten minutes. */
const defaultTimeout = 15 * minute
/**
 * Phones request the transcript after their uploads. If they lose the connection, transcribing begins after this
 * delay.
 */
const transcriptDelay = minute

const recorderJob = 'meeting-recorder'
export const transcriptJob = 'meeting-transcript'

/** Only one phone records a meeting at a time. */
export class Recordings {
  constructor(
    private readonly services: Pick<Services, 'now' | 'jobQueue' | 'sessions'>,
    private readonly meetings: Meetings,
  ) {
    services.jobQueue.on(recorderJob, id => {
      if (meetings.records.get(id)?.status === 3) meetings.saveChanges(id, { status: 1, recorder: '' })
    })
  }

  private resetTimeout({ meetingId, every }: StatusForm) {
    const timeout = every ? maxMissedUpdates * every * 1000 : defaultTimeout
    this.services.jobQueue.schedule(recorderJob, meetingId, this.services.now() + timeout)
  }

  /** Phones may end their recording even if the user is no longer invited. */
  private findForStatus(user: SessionUser, sessionId: string, { meetingId, status }: StatusForm) {
    const meeting = this.meetings.records.get(meetingId)
    return status === 1 && sessionId && meeting?.recorder === sessionId
      ? meeting
      : this.meetings.find(user, meetingId)
  }

  /** Whether the phone is already recording, and only sends its regular update. Such updates extend the timeout. */
  isStillRecording(user: SessionUser, sessionId: string, form: StatusForm) {
    const { status, recorder } = this.findForStatus(user, sessionId, form)
    const isRepeated = form.status === 3 && status === 3 && recorder === sessionId
    if (isRepeated) this.resetTimeout(form)
    return isRepeated
  }

  /** `status` 1 starts the meeting or ends this phone's recording. 3 starts a recording if no other phone records. */
  setStatus(user: SessionUser, sessionId: string, form: StatusForm) {
    const { meetingId: id } = form
    const meeting = this.findForStatus(user, sessionId, form)
    // Phones that have signed out no longer count as recording. They may return with another session.
    const isRecordedByOther =
      meeting.status === 3 &&
      meeting.recorder !== sessionId &&
      this.services.sessions.isValid(meeting.recorder)
    if (form.status === 1) {
      // A late request must not restart the meeting, or stop the recording of another phone.
      if (meeting.status !== 2 && !isRecordedByOther)
        this.meetings.saveChanges(id, { status: 1, recorder: '' })
      return
    }
    if (meeting.status === 2) throw new Refused('会议已结束')
    if (meeting.status === 0) throw new Refused('会议尚未开始')
    if (isRecordedByOther) throw new Refused('当前正在录音，请等待其他人结束后再进行录音')
    const recordedBy = [...new Set([...meeting.recordedBy, user.userId])]
    this.meetings.saveChanges(id, { status: 3, recorder: sessionId, recordedBy })
    this.resetTimeout(form)
  }

  /** People who have recorded may upload after the meeting, or when they are no longer invited. */
  private findForRecorder(user: SessionUser, id: string) {
    const meeting = this.meetings.records.get(id)
    if (meeting?.recordedBy.includes(user.userId)) return meeting
    const joinedMeeting = this.meetings.find(user, id)
    if (joinedMeeting.status === 0 || joinedMeeting.status === 2)
      throw new Refused('会议未在进行，不能上传录音')
    return joinedMeeting
  }

  /** Returns whether the recording is new. */
  add(user: SessionUser, id: string, fileName: string, path: string) {
    const meeting = this.findForRecorder(user, id)
    const name =
      /^\d{13}-\w{1,40}(?=\.\w+$)/.exec(fileName)?.[0] ??
      `${this.services.now()}-${randomBytes(8).toString('hex')}`
    const { recordings } = meeting
    const isNew = !recordings.some(recording => recording.name === name)
    if (isNew) {
      const allRecordings = [...recordings, { name, path, number: recordings.length + 1 }]
      allRecordings.sort((one, other) => (one.name < other.name ? -1 : 1))
      this.meetings.records.change(id, { recordings: allRecordings, unwritten: meeting.unwritten + 1 })
      this.services.jobQueue.schedule(transcriptJob, id, this.services.now() + transcriptDelay)
    }
    return isNew
  }

  transcribeNow(user: SessionUser, id: string) {
    if (this.findForRecorder(user, id).unwritten)
      this.services.jobQueue.schedule(transcriptJob, id, this.services.now())
  }

  untranscribedOf = (id: string) =>
    this.meetings.records.get(id)?.recordings.filter(({ isWritten }) => !isWritten) ?? []

  untranscribedMeetingIds = () => this.meetings.records.ids({ where: { unwritten: { from: 1 } } })

  /** Adds a line to the transcript that says why the recording has no words yet. */
  writePlaceholder(id: string, { name, number, line }: Recording, problem: string, missedAt?: number) {
    const newLine = line ?? placeholderLine(number, problem)
    if (!line) this.meetings.addToTranscript(id, { words: newLine })
    this.change(id, name, { line: newLine, missedAt })
  }

  /** Replaces the recording's placeholder with its words, or with the reason why there are none. */
  writeTranscript(id: string, { name, number, line }: Recording, words: string, problem: string) {
    this.meetings.addToTranscript(id, { line, words: words || placeholderLine(number, problem) })
    this.change(id, name, { isWritten: true })
  }

  private change(id: string, name: string, fields: Partial<Recording>) {
    const recordings = this.meetings.records
      .get(id)!
      .recordings.map(recording => (recording.name === name ? { ...recording, ...fields } : recording))
    const unwritten = recordings.filter(({ isWritten }) => !isWritten).length
    this.meetings.records.change(id, { recordings, unwritten })
  }
}

export const recordingsOf = defineDomain(services => new Recordings(services, meetingsOf(services)))
