import { computed, reactive, watch } from 'vue'
import { sessionRecord } from '@/api/currentSession'
import { addOrUpd, changeStatus, meetingRecordParse } from '@/api/meeting'
import { withRefusal } from '@/api/refusals'
import { sysToast } from '@/app/toasts'
import { wait } from '@/app/timing'
import type { TransferControls } from '@/app/files/transferProgress'
import { uploadFile, UploadFailure, withUploadProgress } from '@/app/files/upload'
import { runInOneWindow } from '@/platform/oneWindow'
import {
  deleteRecording,
  listRecordings,
  readRecording,
  type StoredRecording,
} from '@/platform/recording/storedRecordings'
import { serverConfig } from '@/platform/settings'

/** Recordings stay on this device until the server has confirmed them, even if the app is closed. */

/** The app generates the `id`, so that retries don't create the memo twice. */
export interface Memo {
  id: string
  meetingName: string
  meetingType: 2
  status: 2
  createTime: string
  remark: string
}

/** The recorded meeting or memo. Recordings are stored under its `key`. */
export type Subject = { key: string; meetingId: string } | { key: string; memo: Memo }
export const meetingSubject = (meetingId: string): Subject => ({ key: meetingId, meetingId })
export const memoSubject = (memo: Memo) => ({ key: JSON.stringify(memo), memo })
const parseSubject = (key: string) =>
  key.startsWith('{') ? memoSubject(JSON.parse(key) as Memo) : meetingSubject(key)

export const recordings = reactive({
  /** The recorded meeting or memo, also while the recording starts. */
  subject: undefined as Subject | undefined,
  /** Recordings that are not uploaded yet, oldest first. */
  stored: [] as StoredRecording[],
  isSending: false,
})

export const currentOwnerId = () => sessionRecord.value?.user.userId ?? ''
/** Recordings of the current user, for one meeting or for all. */
export const storedRecordings = (subject?: Subject) =>
  recordings.stored.filter(
    sound => sound.owner === currentOwnerId() && (subject?.key ?? sound.subject) === sound.subject,
  )
const finishedRecordings = (subject?: Subject) =>
  storedRecordings(subject).filter(sound => sound.subject !== recordings.subject?.key)

/** Whether finished recordings wait for an upload. False during uploads. */
export const useHasUnsent = (subject?: Subject) =>
  computed(() => !recordings.isSending && finishedRecordings(subject).length > 0)

/** Resolves with undefined if the user signs out. Requests never settle after that, and would block the queues here. */
async function orSignOut<Answer>(answer: Promise<Answer>) {
  let stop = () => {}
  const signedOut = new Promise<undefined>(
    resolve => (stop = watch(currentOwnerId, () => resolve(undefined), { flush: 'sync' })),
  )
  return Promise.race([answer, signedOut]).finally(stop)
}

/** Returns the id of the memo, also if the server has it already. */
export const createMemo = async (memo: Memo) => (await orSignOut(addOrUpd(memo, { quiet: true })))?.data

/** How often a recording phone repeats its status. */
export const heartbeatSeconds = 30
/** Statuses are sent one after the other, since a delayed 3 (recording) would lock the meeting. */
let statusQueue: Promise<unknown> = Promise.resolve()
export function setStatus(meetingId: string, status: 1 | 3, { quiet = true } = {}) {
  const answer = statusQueue.then(
    async () =>
      (await orSignOut(
        withRefusal(() => changeStatus({ meetingId, status, every: heartbeatSeconds }, { quiet })),
      )) ?? { answer: undefined, refused: true },
  )
  statusQueue = answer
  return answer
}

/** Tells the server that this phone isn't recording. Retries until the server responds, or the phone records again. */
export async function releaseMeeting(meetingId: string) {
  while (recordings.subject?.key !== meetingId) {
    const { answer, refused } = await setStatus(meetingId, 1)
    if (answer || refused) return
    await wait(5000)
  }
}

/** Uploads the recordings of one meeting or memo, or all recordings, with a progress indicator. */
export async function sendRecordings(subject?: Subject) {
  if (!storedRecordings(subject).length) return
  const isSent = await withUploadProgress(run => send(subject, run))
  if (storedRecordings().length) scheduleRetry()
  if (!isSent) return void sysToast('上传失败，请重试')
  const isMemo = subject && 'memo' in subject
  void sysToast(isMemo ? '录音上传完成，可在“备忘录”中查看' : '所有录音上传完成')
}

const retryDelay = 30_000
let retryTimer: ReturnType<typeof setTimeout> | undefined
function scheduleRetry() {
  clearTimeout(retryTimer)
  retryTimer = setTimeout(() => void sendUnsentRecordings(), retryDelay)
}

/** Uploads earlier recordings in the background. */
export async function sendUnsentRecordings() {
  clearTimeout(retryTimer)
  // Skips recordings that are still running, here or in another window.
  const isFree = await runInOneWindow('recording', async () => {
    const sounds = await listRecordings(currentOwnerId())
    const knownNames = new Set(recordings.stored.map(({ name }) => name))
    recordings.stored.push(...sounds.filter(({ name }) => !knownNames.has(name)))
    return true
  })
  if (!isFree || (storedRecordings().length && !(await send()))) scheduleRetry()
}

let sendQueue: Promise<unknown> = Promise.resolve()
/** One upload at a time, so that no recording is sent twice. */
function send(subject?: Subject, run?: TransferControls) {
  const result = sendQueue.then(async () => {
    recordings.isSending = true
    return sendAll(subject, run).finally(() => (recordings.isSending = false))
  })
  sendQueue = result.catch(() => {})
  return result
}

/** Returns whether all recordings were uploaded. Stops at the first failure. */
async function sendAll(subject?: Subject, run?: TransferControls) {
  const unsent = finishedRecordings(subject)
  for (const key of new Set(unsent.map(sound => sound.subject))) {
    const subject = parseSubject(key)
    const isMemo = 'memo' in subject
    const meetingId = isMemo ? await createMemo(subject.memo) : subject.meetingId
    if (!meetingId) return false
    const isSent = await sendSounds(
      meetingId,
      unsent.filter(sound => sound.subject === key),
      run,
    )
    if (isSent) await orSignOut(meetingRecordParse(meetingId))
    // Pages reload after the upload, and should find the meeting unlocked.
    if (!isMemo) await Promise.race([releaseMeeting(meetingId), wait(1000)])
    if (!isSent) return false
  }
  return true
}

async function sendSounds(meetingId: string, sounds: StoredRecording[], run?: TransferControls) {
  for (const [index, sound] of sounds.entries())
    try {
      const file = await readRecording(sound)
      // An empty recording was already uploaded by another window.
      if (file.size)
        await uploadFile(file, {
          api: `${serverConfig.apiBaseUrl}/office/meeting/uploadMeetingFile`,
          name: 'files',
          fields: { meetingId },
          signal: run?.signal,
          onProgress: part => run?.onProgress((index + part) / sounds.length),
        })
      await deleteRecording(sound)
      recordings.stored = recordings.stored.filter(({ name }) => name !== sound.name)
    } catch (error) {
      if (!(error instanceof UploadFailure)) throw error
      return false
    }
  return true
}
