import { hour, minute } from '../../src/app/formatting/dateMath'
import { atomic } from '../storage/database'
import type { Services } from '../services'
import { transcribe } from '../speech'
import { transcriptJob, type Recordings } from './recordings'

/** Ten minutes of speech take a while. */
const longest = 10 * minute
/** The speech service gets another chance, later and later, for so long. */
const patience = 24 * hour

/** Writes down what was said in the recordings of all meetings, one at a time. */
export class Transcriber {
  /** What is to be written down. Phones name the recordings: those of two meetings may have the same name. */
  private readonly due = new Map<string, { id: string; name: string; isNew: boolean }>()
  private isWriting = false

  constructor(
    private readonly services: Pick<Services, 'jobQueue' | 'db' | 'filesFolder' | 'settings' | 'now'>,
    private readonly recordings: Recordings,
  ) {
    const { jobQueue, settings } = services
    jobQueue.on(transcriptJob, id => {
      for (const recording of recordings.untranscribedOf(id)) {
        const { name, line } = recording
        if (settings.speechServiceUrl) this.due.set(`${id} ${name}`, { id, name, isNew: !line })
        else if (!line) recordings.writePlaceholder(id, recording, '未配置语音识别')
      }
      void this.goOn()
    })
    // What was under way when the server ended, and what was recorded before there was a speech service.
    jobQueue.enqueueAll(transcriptJob, recordings.untranscribedMeetingIds())
  }

  private async goOn() {
    if (this.isWriting) return
    this.isWriting = true
    while (this.due.size) {
      const all = [...this.due]
      // Whoever has just met does not wait for the recordings of a year.
      const [key, { id, name }] = all.find(([, { isNew }]) => isNew) ?? all[0]
      this.due.delete(key)
      await this.write(id, name).catch(error => console.error('A transcript failed', error))
    }
    this.isWriting = false
  }

  private async write(id: string, name: string) {
    const { db, jobQueue, now } = this.services
    const find = () => this.recordings.untranscribedOf(id).find(recording => recording.name === name)
    const path = find()?.path
    const words = path && (await transcribe(path, this.services, longest).catch(() => undefined))
    // It may have been due twice.
    const recording = find()
    if (!recording) return
    const { missedAt = now() } = recording
    atomic(db, () => {
      if (words !== undefined) this.recordings.writeTranscript(id, recording, words.trim(), '未听到说话')
      else if (now() >= missedAt + patience)
        this.recordings.writeTranscript(id, recording, '', '语音识别失败')
      else {
        this.recordings.writePlaceholder(id, recording, '等待语音识别', missedAt)
        const latest = Math.max(
          ...this.recordings.untranscribedOf(id).map(({ missedAt = now() }) => missedAt),
        )
        jobQueue.schedule(transcriptJob, id, now() + Math.min(Math.max(minute, now() - latest), hour))
      }
    })
  }
}
