import { computed, shallowRef, watch } from 'vue'
import { sysToast } from '@/app/toasts'
import { useAsyncAction } from '@/app/requests/asyncAction'
import { ask } from '@/components/dialogs/ask'
import { retryIfDenied, withPermission } from '@/components/dialogs/withPermission'
import { keepScreenOn } from '@/platform/wakeLock'
import { releaseMicrophone, takeMicrophone } from '@/platform/microphone'
import { onForeground } from '@/platform/network'
import { runInOneWindow } from '@/platform/oneWindow'
import { openLongRecorder } from '@/platform/recording/longRecorder'
import { isAndroid } from '@/platform/system'
import {
  createMemo,
  keptOf,
  ownerNow,
  recorderPause,
  recordings,
  release,
  sendRecordings,
  setStatus,
  type Subject,
} from './unsentRecordings'

/** Records meetings and memos, whatever page is on top. */

const use = { keeps: '正在会议录音，请先结束录音' }

/** Ends the recording under way. */
const stop = shallowRef<() => void>()
let running: Promise<unknown> = Promise.resolve()

/** How a page shows the recording of its meeting. */
export const useRecording = (subject: Subject) => ({
  isRecording: computed(() => !!stop.value && recordings.subject?.key === subject.key),
  /** It is about to begin, or its last seconds are being kept. */
  isBusy: computed(() => !stop.value && recordings.subject?.key === subject.key),
  /** What is recorded and not sent. */
  seconds: computed(() =>
    Math.floor(keptOf(subject).reduce((sum, { duration }) => sum + duration, 0) / 1000),
  ),
})

interface Wish {
  subject: Subject
  /** Milliseconds, after which the next recording begins: a long meeting becomes several files. */
  longest: number
  /** Whether the user still waits for it. */
  isWanted: () => boolean
}

/** Begins to record once the user allows the microphone, and the server no other phone. */
export function startRecording(wish: Wish) {
  const { subject, isWanted } = wish
  if (recordings.subject && recordings.subject.key !== subject.key) void sysToast(use.keeps)
  if (recordings.subject) return
  withPermission('RECORD_AUDIO', () => {
    if (recordings.subject || !isWanted()) return
    recordings.subject = subject
    running = runInOneWindow('recording', () => record(wish))
      .then(async isMine => {
        if (isMine) return
        recordings.subject = undefined
        await sysToast('当前正在录音，请等待其他人结束后在进行录音')
      })
      .catch(error => {
        console.error('Nothing is recorded', error)
        if ((error as DOMException).name !== 'NotAllowedError') void sysToast('无法使用麦克风')
        retryIfDenied('RECORD_AUDIO', error, () => startRecording(wish))
      })
  })
}

/** Settles when everything is kept: so long no other window touches it. */
async function record({ subject, longest, isWanted }: Wish): Promise<true> {
  const owner = ownerNow()
  const meetingId = 'meetingId' in subject ? subject.meetingId : undefined
  /** The server may count this phone as recording. */
  let isLocked = false
  let recorder: Awaited<ReturnType<typeof openLongRecorder>> | undefined
  /** When the server is to hear again that this phone records. */
  let next = Infinity
  const setNext = () => (next = performance.now() + recorderPause * 1000)
  // It runs with the sound: timers rest in hidden pages.
  function hear(name: string, duration: number) {
    const sound = recordings.kept.find(one => one.name === name)
    if (sound) sound.duration = duration
    else recordings.kept.push({ owner, subject: subject.key, name, duration })
    if (!meetingId || performance.now() < next) return
    next = Infinity
    // A lost line does not end a recording, the end of the meeting does.
    void setStatus(meetingId, 3).then(async ({ refused }) => {
      if (refused) await stopRecording('会议已结束或正由他人录音，录音已停止')
      else setNext()
    })
  }

  try {
    const taken = takeMicrophone(use)
    if (taken) {
      void sysToast(taken)
      return true
    }
    recorder = await openLongRecorder({
      onTime: hear,
      onTrouble: reason => void stopRecording(troubles[reason]),
    })
    if (meetingId) {
      // The answer says whether somebody else records: a 3 that was loaded may be one's own, from before a restart.
      const { answer, refused } = await setStatus(meetingId, 3, { quiet: false })
      // Without an answer it may have arrived all the same.
      isLocked = !refused
      if (!answer) return true
    }
    if (ownerNow() !== owner || !isWanted()) return true
    recorder.begin({ owner, subject: subject.key, longest })
    setNext()
    // Without a line it is made when its sounds are sent.
    if ('memo' in subject) void createMemo(subject.memo)
    const sleep = keepScreenOn()
    // In the background, Android records silence without an error.
    const { run: warn } = useAsyncAction(() => ask(silenceWarning, { yes: '知道了', no: '' }))
    const stopWarning = onForeground(isFront => isFront && isAndroid && void warn())
    await new Promise<void>(resolve => (stop.value = resolve))
    stopWarning()
    stop.value = undefined
    await recorder.end()
    sleep()
    // Who has something to send keeps the meeting until that has gone.
    isLocked &&= !keptOf(subject).length
    return true
  } finally {
    recorder?.close()
    releaseMicrophone(use)
    recordings.subject = undefined
    if (isLocked && meetingId) void release(meetingId)
  }
}

const silenceWarning = '离开应用期间可能没有录到声音，录音时请不要离开应用'
const troubles = {
  full: '手机存储空间不足，录音已停止',
  microphone: '麦克风被占用，录音已停止',
}

/** Ends the recording and sends it. Whoever did not end it reads why, also when they look at the phone later. */
export async function stopRecording(trouble?: string) {
  if (!stop.value) return
  const { subject } = recordings
  stop.value()
  stop.value = undefined
  await running
  if (trouble) void ask(trouble, { yes: '知道了', no: '' })
  await sendRecordings(subject)
}

/** What was recorded waits for its owner. */
watch(ownerNow, () => stop.value?.())
