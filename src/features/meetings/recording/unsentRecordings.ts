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

/** What was recorded lies on this device until the server has confirmed it, also when the app is closed. */

/** The server may not know it yet: its `id` is of this phone, so that it is made once. */
export interface Memo {
  id: string
  meetingName: string
  meetingType: 2
  status: 2
  createTime: string
  remark: string
}

/** What is recorded. Its sounds lie under the `key` until the server has them. */
export type Subject = { key: string; meetingId: string } | { key: string; memo: Memo }
export const ofMeeting = (meetingId: string): Subject => ({ key: meetingId, meetingId })
export const ofMemo = (memo: Memo) => ({ key: JSON.stringify(memo), memo })
const subjectOf = (key: string) => (key.startsWith('{') ? ofMemo(JSON.parse(key) as Memo) : ofMeeting(key))

export const recordings = reactive({
  /** What is being recorded, or about to be. */
  subject: undefined as Subject | undefined,
  /** What the server has not got yet, the earliest first. */
  kept: [] as StoredRecording[],
  isSending: false,
})

export const ownerNow = () => sessionRecord.value?.user.userId ?? ''
/** What lies here for the user, out of the sight of others. */
export const keptOf = (subject?: Subject) =>
  recordings.kept.filter(
    sound => sound.owner === ownerNow() && (subject?.key ?? sound.subject) === sound.subject,
  )
const unsentOf = (subject?: Subject) =>
  keptOf(subject).filter(sound => sound.subject !== recordings.subject?.key)

/** Whether there is something that a tap could send now. */
export const useUnsent = (subject?: Subject) =>
  computed(() => !recordings.isSending && unsentOf(subject).length > 0)

/** A request never settles when its session ends: nothing here may wait for it then. */
async function orSignedOut<Answer>(answer: Promise<Answer>) {
  let stop = () => {}
  const signedOut = new Promise<undefined>(
    resolve => (stop = watch(ownerNow, () => resolve(undefined), { flush: 'sync' })),
  )
  return Promise.race([answer, signedOut]).finally(stop)
}

/** Yields the memo's id, also when the server knows it already. */
export const createMemo = async (memo: Memo) => (await orSignedOut(addOrUpd(memo, { quiet: true })))?.data

/** Seconds after which a phone that records says so again. */
export const recorderPause = 30
/** Status changes go out one after the other: a late 3 would lock the meeting. */
let statuses: Promise<unknown> = Promise.resolve()
export function setStatus(meetingId: string, status: 1 | 3, { quiet = true } = {}) {
  const answer = statuses.then(
    async () =>
      (await orSignedOut(
        withRefusal(() => changeStatus({ meetingId, status, every: recorderPause }, { quiet })),
      )) ?? { answer: undefined, refused: true },
  )
  statuses = answer
  return answer
}

/** Tells that this phone does not record, until the server has heard it or the phone records again. */
export async function release(meetingId: string) {
  while (recordings.subject?.key !== meetingId) {
    const { answer, refused } = await setStatus(meetingId, 1)
    if (answer || refused) return
    await wait(5000)
  }
}

/** Sends what is left, of one meeting or of all, while the user waits. */
export async function sendRecordings(subject?: Subject) {
  if (!keptOf(subject).length) return
  const isSent = await withUploadProgress(run => send(subject, run))
  if (keptOf().length) sendLater()
  if (!isSent) return void sysToast('上传失败，请重试')
  const isMemo = subject && 'memo' in subject
  void sysToast(isMemo ? '录音上传完成，可在“备忘录”中查看' : '所有录音上传完成')
}

const pause = 30_000
let retry: ReturnType<typeof setTimeout> | undefined
function sendLater() {
  clearTimeout(retry)
  retry = setTimeout(() => void sendUnsentRecordings(), pause)
}

/** Sends what is left of earlier recordings: the server can be reached again, or the app has started. */
export async function sendUnsentRecordings() {
  clearTimeout(retry)
  // What is being recorded, here or in another window, is left alone.
  const isFree = await runInOneWindow('recording', async () => {
    const sounds = await listRecordings(ownerNow())
    const known = new Set(recordings.kept.map(({ name }) => name))
    recordings.kept.push(...sounds.filter(({ name }) => !known.has(name)))
    return true
  })
  if (!isFree || (keptOf().length && !(await send()))) sendLater()
}

let sending: Promise<unknown> = Promise.resolve()
/** One run at a time: what an earlier one has sent is gone. */
function send(subject?: Subject, run?: TransferControls) {
  const result = sending.then(async () => {
    recordings.isSending = true
    return sendAll(subject, run).finally(() => (recordings.isSending = false))
  })
  sending = result.catch(() => {})
  return result
}

/** Yields whether all has arrived. The first failure ends it. */
async function sendAll(subject?: Subject, run?: TransferControls) {
  const due = unsentOf(subject)
  for (const key of new Set(due.map(sound => sound.subject))) {
    const subject = subjectOf(key)
    const isMemo = 'memo' in subject
    const meetingId = isMemo ? await createMemo(subject.memo) : subject.meetingId
    if (!meetingId) return false
    const isSent = await sendSounds(
      meetingId,
      due.filter(sound => sound.subject === key),
      run,
    )
    if (isSent) await orSignedOut(meetingRecordParse(meetingId))
    // Pages look anew once all is sent: nobody records then.
    if (!isMemo) await Promise.race([release(meetingId), wait(1000)])
    if (!isSent) return false
  }
  return true
}

async function sendSounds(meetingId: string, sounds: StoredRecording[], run?: TransferControls) {
  for (const [index, sound] of sounds.entries())
    try {
      const file = await readRecording(sound)
      // Without a piece another window has sent it.
      if (file.size)
        await uploadFile(file, {
          api: `${serverConfig.apiBaseUrl}/office/meeting/uploadMeetingFile`,
          name: 'files',
          fields: { meetingId },
          signal: run?.signal,
          onProgress: part => run?.onProgress((index + part) / sounds.length),
        })
      await deleteRecording(sound)
      recordings.kept = recordings.kept.filter(({ name }) => name !== sound.name)
    } catch (error) {
      if (!(error instanceof UploadFailure)) throw error
      return false
    }
  return true
}
