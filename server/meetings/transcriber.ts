import { hour, minute } from '../../src/app/formatting/dateMath'
import { atomic, retryUntilSaved } from '../storage/database'
import type { Services } from '../services'
import { transcribe } from '../speech'
import { transcriptJob, type Recordings } from './recordings'

/** Recordings usually last up to ten minutes. Transcribing one may take as long. */
const transcriptionTimeout = 10 * minute
/** How long a failed transcript is retried, with growing delays. */
const maxRetryTime = 24 * hour

/** Transcribes the recordings of all meetings, one at a time. */
export class Transcriber {
  /** Keys contain the meeting's id, since recordings of two meetings may have the same name. */
  private readonly queue = new Map<string, { id: string; name: string; isNew: boolean }>()
  private isRunning = false

  constructor(
    private readonly services: Pick<Services, 'jobQueue' | 'db' | 'filesFolder' | 'settings' | 'now'>,
    private readonly recordings: Recordings,
  ) {
    const { jobQueue, settings } = services
    jobQueue.on(transcriptJob, id => {
      for (const recording of recordings.untranscribedOf(id)) {
        const { name, line } = recording
        if (settings.speechServiceUrl) this.queue.set(`${id} ${name}`, { id, name, isNew: !line })
        else if (!line) recordings.writePlaceholder(id, recording, '未配置语音识别')
      }
      void this.processQueue()
    })
    // Recordings that were waiting when the server stopped, or made before there was a speech service.
    retryUntilSaved(() => jobQueue.enqueueAll(transcriptJob, recordings.untranscribedMeetingIds()))
  }

  private async processQueue() {
    if (this.isRunning) return
    this.isRunning = true
    while (this.queue.size) {
      const entries = [...this.queue]
      // New recordings come first: the old ones may be those of a whole year.
      const [key, { id, name }] = entries.find(([, { isNew }]) => isNew) ?? entries[0]
      this.queue.delete(key)
      await this.transcribeRecording(id, name).catch(error => console.error('A transcript failed', error))
    }
    this.isRunning = false
  }

  private async transcribeRecording(id: string, name: string) {
    const { db, jobQueue, now } = this.services
    const find = () => this.recordings.untranscribedOf(id).find(recording => recording.name === name)
    const path = find()?.path
    const words = path && (await transcribe(path, this.services, transcriptionTimeout).catch(() => undefined))
    // The recording may have been queued twice, and be done already.
    const recording = find()
    if (!recording) return
    const { missedAt = now() } = recording
    atomic(db, () => {
      if (words !== undefined) this.recordings.writeTranscript(id, recording, words.trim(), '未听到说话')
      else if (now() >= missedAt + maxRetryTime)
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
