import type { Services } from '../services'
import { meetingJobs, endOfDay, meetingsOf } from './meetings'
import type { Recording } from './meetings'
import { placeholderLine } from './transcript'

/** Earlier versions gave up transcripts after half a minute, and listed started meetings first until they ended. */
export function migrateMeetings(services: Services) {
  const { records, textsOf } = meetingsOf(services)
  for (const id of records.ids()) {
    const { status, start, recordings } = records.get(id)!
    if (status === 1 || status === 3) services.jobQueue.schedule(meetingJobs.day, id, endOfDay(start))
    if (!recordings.length) continue
    const lines = textsOf(id).attachmentText.split('\n')
    const migrated: Recording[] = recordings.map(({ isWritten, ...recording }, index) => {
      const number = index + 1
      const line = ['未配置语音识别', '语音识别失败']
        .map(problem => placeholderLine(number, problem))
        .find(line => lines.includes(line))
      return { ...recording, number, ...(line ? { line } : { isWritten }) }
    })
    const unwritten = migrated.filter(({ isWritten }) => !isWritten).length
    records.change(id, { recordings: migrated, unwritten })
  }
}
