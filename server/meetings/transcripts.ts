import { wait } from '../../src/app/timing'
import { atomic } from '../database'
import type { Services } from '../services'
import { wordsOf } from '../speech'
import { transcriptEntry, type Meetings } from './meetings'

/** Ten minutes of speech take a while. */
const longest = 10 * 60_000
/** Milliseconds before a recording is tried again. After the last one it has failed. */
const pauses = [5000, 30_000]

/** Writes down what was said in the recordings of all meetings, one at a time. */
export class Transcripts {
  private work = Promise.resolve()

  constructor(
    private readonly services: Pick<Services, 'agenda' | 'db' | 'files' | 'settings' | 'now'>,
    private readonly meetings: Meetings,
  ) {
    const { agenda, now } = services
    agenda.on(transcriptEntry, id => {
      this.work = this.work
        .then(() => this.write(id))
        .catch(error => console.error('A transcript failed', error))
    })
    // What was under way when the server ended.
    for (const id of meetings.records.ids({ where: { unwritten: { from: 1 } } }))
      agenda.set(transcriptEntry, id, now())
  }

  private async write(id: string) {
    for (;;) {
      const recordings = this.meetings.records.get(id)?.recordings ?? []
      const index = recordings.findIndex(({ isWritten }) => !isWritten)
      if (index < 0) return
      const { name, path } = recordings[index]
      const words = await this.wordsOf(path)
      atomic(this.services.db, () =>
        this.meetings.addWords(id, name, words.text || `录音${index + 1}：${words.problem}，暂无文字`),
      )
    }
  }

  private async wordsOf(path: string): Promise<{ text?: string; problem: string }> {
    if (!this.services.settings.speechService) return { problem: '未配置语音识别' }
    for (const pause of [...pauses, 0])
      try {
        return { text: (await wordsOf(path, this.services, longest)).trim(), problem: '未听到说话' }
      } catch {
        await wait(pause)
      }
    return { problem: '语音识别失败' }
  }
}
