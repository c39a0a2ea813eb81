import { computed, reactive, watch } from 'vue'
import { sessionRecord } from '@/api/currentSession'
import { addOrUpd, changeStatus, meetingRecordParse } from '@/api/meeting'
import { withRefusal } from '@/api/refusals'
import { sysToast } from '@/app/notices'
import { wait } from '@/app/timing'
import type { TransferRun } from '@/app/transfer'
import { storeFile, UploadFailure, whileUploading } from '@/app/upload'
import { ask } from '@/components/dialogs/ask'
import { clearPermissionStorageKey } from '@/components/dialogs/permissions'
import { whenAllowed } from '@/components/dialogs/whenAllowed'
import { keepAwake } from '@/platform/awake'
import { leaveMicrophone, takeMicrophone } from '@/platform/microphone'
import { inOneWindow } from '@/platform/oneWindow'
import { dropSound, keptSoundsOf, readSound, type KeptSound } from '@/platform/recording/keptSounds'
import { openLongRecorder } from '@/platform/recording/longRecorder'
import { serverConfig } from '@/platform/settings'

/**
 * Records meetings and memos, whatever page is on top. What is recorded lies on this device until the server has
 * confirmed it: nothing is lost when the line drops or the app is closed.
 */

/**
 * What is recorded: the id of a meeting, or the form of a memo as JSON text. The server may not know the memo yet; its
 * form has an `id` of this phone, so that it is made once.
 */
export type Subject = string
const isMemo = (subject: Subject) => subject.startsWith('{')

/** Milliseconds of a recording. A long meeting becomes several files. */
export const maxDuration = 600_000

const busy = '当前正在录音，请等待其他人结束后在进行录音'
const use = { keeps: '正在会议录音，请先结束录音' }

const state = reactive({
  /** What is being recorded. */
  subject: undefined as Subject | undefined,
  /** What the server has not got yet, the earliest first. */
  kept: [] as KeptSound[],
  isSending: false,
})

const ownerNow = () => sessionRecord.value?.user.userId ?? ''
/** What lies here for a user, out of the others' sight. */
const keptOf = (subject?: Subject) =>
  state.kept.filter(sound => sound.owner === ownerNow() && (subject ?? sound.subject) === sound.subject)

/** How a page shows the recording of its meeting. */
export const useRecording = (subject: Subject) => ({
  isRecording: computed(() => state.subject === subject),
  /** What is recorded and not sent. */
  seconds: computed(() =>
    Math.floor(keptOf(subject).reduce((sum, { duration }) => sum + duration, 0) / 1000),
  ),
})

/** Whether there is something to send that a tap could send now. */
export const useUnsent = (subject?: Subject) =>
  computed(() => !state.isSending && keptOf(subject).some(sound => sound.subject !== state.subject))

/** Status changes go out one after the other: a late 3 would lock the meeting. */
let statuses: Promise<unknown> = Promise.resolve()
function setStatus(meetingId: string, status: 1 | 3, { quiet = true } = {}) {
  const answer = statuses.then(() => withRefusal(() => changeStatus({ meetingId, status }, { quiet })))
  statuses = answer
  return answer
}

let releases = 0
/** This phone does not record. It says so until the server has heard it, or it records again. */
async function release(meetingId: string) {
  const [mine, owner] = [++releases, ownerNow()]
  while (mine === releases && owner === ownerNow()) {
    const { answer, refused } = await setStatus(meetingId, 1)
    if (answer || refused) return
    await wait(5000)
  }
}

/** Ends the recording under way. */
let end: (() => Promise<void>) | undefined
let isStarting = false

/** Begins to record once the user allows the microphone, and the server no other phone. */
export function startRecording(subject: Subject, longest = maxDuration) {
  if (end && state.subject !== subject) void sysToast(use.keeps)
  if (end || isStarting) return
  whenAllowed('RECORD_AUDIO', () => {
    if (end || isStarting) return
    isStarting = true
    void inOneWindow('recording', () => record(subject, longest))
      .then(async done => {
        if (!done) await sysToast(busy)
      })
      .catch(error => {
        console.error('Nothing is recorded', error)
        if ((error as DOMException).name !== 'NotAllowedError') void sysToast('无法使用麦克风')
        clearPermissionStorageKey('RECORD_AUDIO', error, () => startRecording(subject, longest))
      })
      .finally(() => (isStarting = false))
  })
}

/** Settles when the recording has ended: so long no other window touches it. */
async function record(subject: Subject, longest: number): Promise<true> {
  const owner = ownerNow()
  const taken = takeMicrophone(use)
  if (taken) {
    void sysToast(taken)
    return true
  }
  releases++
  let recordings = 0
  let recorder: Awaited<ReturnType<typeof openLongRecorder>> | undefined
  try {
    recorder = await openLongRecorder({
      onTime(name, duration) {
        const sound = state.kept.find(one => one.name === name)
        if (sound) return void (sound.duration = duration)
        state.kept.push({ owner, subject, name, duration })
        // The first one has asked already.
        if (recordings++ && !isMemo(subject)) void setStatus(subject, 3).then(stopRefused)
      },
      onTrouble: reason => void stopRecording(troubles[reason]),
    })
    if (!(await mayRecord(subject)) || ownerNow() !== owner) return true
    recorder.begin({ owner, subject, longest })
    state.subject = subject
    isStarting = false
    const sleep = keepAwake()
    await new Promise<void>(resolve => (end = async () => resolve(await close())))
    sleep()
    return true
  } catch (error) {
    if (recorder && !isMemo(subject)) void release(subject)
    throw error
  } finally {
    recorder?.close()
    leaveMicrophone(use)
  }

  async function close() {
    end = undefined
    await recorder!.end()
    state.subject = undefined
  }
}

const troubles = {
  full: '手机存储空间不足，录音已停止',
  microphone: '麦克风被占用，录音已停止',
}

/** The answer says whether somebody else records: a 3 that was loaded may be one's own, from before a restart. */
async function mayRecord(subject: Subject) {
  if (isMemo(subject)) return true
  const { answer, refused } = await setStatus(subject, 3, { quiet: false })
  // It may have arrived all the same.
  if (!answer && !refused) void release(subject)
  return !!answer
}

/** A lost line does not end a recording, the end of the meeting does. */
function stopRefused({ refused }: { refused: boolean }) {
  if (refused) void stopRecording('会议已结束或正由他人录音，录音已停止')
}

/** Ends the recording and sends it. Whoever did not end it reads why, also when they look at the phone later. */
export async function stopRecording(trouble?: string) {
  if (!end) return
  const { subject } = state
  await end()
  if (trouble) void ask(trouble, { yes: '知道了', no: '' })
  await sendRecordings(subject)
}

/** Sends what is left, of one meeting or of all, while the user waits. */
export async function sendRecordings(subject?: Subject) {
  if (!keptOf(subject).length) return
  const isSent = await whileUploading(run => send(subject, run))
  if (keptOf().length) sendLater()
  if (!isSent) return void sysToast('上传失败，请重试')
  void sysToast(subject && isMemo(subject) ? '录音上传完成' : '所有录音上传完成')
}

const pause = 30_000
let retry: ReturnType<typeof setTimeout> | undefined
function sendLater() {
  clearTimeout(retry)
  retry = setTimeout(() => void sendLeft(), pause)
}

/** Sends what is left of earlier recordings: the server can be reached again, or the app has started. */
export async function sendLeft() {
  clearTimeout(retry)
  const owner = ownerNow()
  // What another window records is its own affair.
  const found = await inOneWindow('recording', async () => {
    const sounds = await keptSoundsOf(owner)
    const known = new Set(state.kept.map(({ name }) => name))
    state.kept.push(...sounds.filter(({ name }) => !known.has(name)))
    return true
  })
  if (found && keptOf().length && !(await send())) sendLater()
}

let sending: Promise<unknown> = Promise.resolve()
/** Yields the memo's id, also when the server knows it already. */
export const createMemo = (subject: Subject) => addOrUpd(JSON.parse(subject) as object, { quiet: true })

/** One run at a time: what an earlier one has sent is gone. */
function send(subject?: Subject, run?: TransferRun) {
  const result = sending.then(async () => {
    state.isSending = true
    return sendAll(subject, run).finally(() => (state.isSending = false))
  })
  sending = result.catch(() => {})
  return result
}

/** Yields whether all has arrived. The first failure ends it. */
async function sendAll(subject?: Subject, run?: TransferRun) {
  const due = keptOf(subject).filter(sound => sound.subject !== state.subject)
  for (const each of new Set(due.map(sound => sound.subject))) {
    const meetingId = isMemo(each) ? (await createMemo(each))?.data : each
    if (!meetingId) return false
    const isSent = await sendSounds(
      meetingId,
      due.filter(sound => sound.subject === each),
      run,
    )
    if (isSent) await meetingRecordParse(meetingId)
    if (!isMemo(each)) void release(meetingId)
    if (!isSent) return false
  }
  return true
}

async function sendSounds(meetingId: string, sounds: KeptSound[], run?: TransferRun) {
  for (const [index, sound] of sounds.entries())
    try {
      const file = await readSound(sound)
      // Without a piece another window has sent it.
      if (file.size)
        await storeFile(file, {
          api: `${serverConfig.apiBaseUrl}/office/meeting/uploadMeetingFile`,
          name: 'files',
          fields: { meetingId },
          signal: run?.signal,
          onProgress: part => run?.onProgress((index + part) / sounds.length),
        })
      await dropSound(sound)
      state.kept = state.kept.filter(({ name }) => name !== sound.name)
    } catch (error) {
      if (!(error instanceof UploadFailure)) throw error
      return false
    }
  return true
}

/** What was recorded waits for its owner. */
watch(ownerNow, () => void end?.())
