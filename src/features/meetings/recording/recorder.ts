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
  storedRecordings,
  currentOwnerId,
  heartbeatSeconds,
  recordings,
  releaseMeeting,
  sendRecordings,
  setStatus,
  type Subject,
} from './unsentRecordings'

/** This file records meetings and memos, one at a time. */

const microphoneUse = { busyMessage: '正在会议录音，请先结束录音' }

const endRecording = shallowRef<() => void>()
let currentRecording: Promise<unknown> = Promise.resolve()

export const useRecording = (subject: Subject) => ({
  isRecording: computed(() => !!endRecording.value && recordings.subject?.key === subject.key),
  /** While the recording starts, or its last seconds are saved. */
  isBusy: computed(() => !endRecording.value && recordings.subject?.key === subject.key),
  /** Recorded time that is not uploaded yet. */
  seconds: computed(() =>
    Math.floor(storedRecordings(subject).reduce((sum, { duration }) => sum + duration, 0) / 1000),
  ),
})

interface RecordingRequest {
  subject: Subject
  /** Maximum length in ms. Long meetings are split into several files. */
  longest: number
  /** Whether the user is still waiting for the start. */
  isWanted: () => boolean
}

/** Starts recording if the user allows the microphone, and no other phone records the meeting. */
export function startRecording(request: RecordingRequest) {
  const { subject, isWanted } = request
  if (recordings.subject && recordings.subject.key !== subject.key) void sysToast(microphoneUse.busyMessage)
  if (recordings.subject) return
  withPermission('RECORD_AUDIO', () => {
    if (recordings.subject || !isWanted()) return
    recordings.subject = subject
    currentRecording = runInOneWindow('recording', () => record(request))
      .then(async isMine => {
        if (isMine) return
        recordings.subject = undefined
        await sysToast('当前正在录音，请等待其他人结束后再进行录音')
      })
      .catch(error => {
        console.error('Nothing is recorded', error)
        if ((error as DOMException).name !== 'NotAllowedError') void sysToast('无法使用麦克风')
        retryIfDenied('RECORD_AUDIO', error, () => startRecording(request))
      })
  })
}

/** Resolves when everything is saved. Until then, no other window may access the recordings. */
async function record({ subject, longest, isWanted }: RecordingRequest): Promise<true> {
  const owner = currentOwnerId()
  const meetingId = 'meetingId' in subject ? subject.meetingId : undefined
  /** Whether the server may have locked the meeting for this phone. */
  let isLocked = false
  let recorder: Awaited<ReturnType<typeof openLongRecorder>> | undefined
  /** When to tell the server again that this phone is recording. */
  let nextReportAt = Infinity
  const scheduleReport = () => (nextReportAt = performance.now() + heartbeatSeconds * 1000)
  // Called by the recorder, since timers pause in hidden pages.
  function onTime(name: string, duration: number) {
    const sound = recordings.stored.find(one => one.name === name)
    if (sound) sound.duration = duration
    else recordings.stored.push({ owner, subject: subject.key, name, duration })
    if (!meetingId || performance.now() < nextReportAt) return
    nextReportAt = Infinity
    // A lost connection doesn't stop the recording, but a refusal does: the meeting has ended, or others record it.
    void setStatus(meetingId, 3).then(async ({ refused }) => {
      if (refused) await stopRecording('会议已结束或正由他人录音，录音已停止')
      else scheduleReport()
    })
  }

  try {
    const conflict = takeMicrophone(microphoneUse)
    if (conflict) {
      void sysToast(conflict)
      return true
    }
    recorder = await openLongRecorder({
      onTime,
      onTrouble: reason => void stopRecording(errorTexts[reason]),
    })
    if (meetingId) {
      // Only the response tells whether somebody else is recording. The loaded status may still be that of the user's
      // own recording, before a restart.
      const { answer, refused } = await setStatus(meetingId, 3, { quiet: false })
      // If the response got lost, the server may have locked the meeting.
      isLocked = !refused
      if (!answer) return true
    }
    if (currentOwnerId() !== owner || !isWanted()) return true
    recorder.begin({ owner, subject: subject.key, maxDuration: longest })
    scheduleReport()
    // If this fails, the memo is created before the upload.
    if ('memo' in subject) void createMemo(subject.memo)
    const releaseScreen = keepScreenOn()
    // In the background, Android records silence without an error.
    const { run: warn } = useAsyncAction(() => ask(silenceWarning, { yes: '知道了', no: '' }))
    const stopWarning = onForeground(isFront => isFront && isAndroid && void warn())
    await new Promise<void>(resolve => (endRecording.value = resolve))
    stopWarning()
    endRecording.value = undefined
    await recorder.end()
    releaseScreen()
    // If there are recordings to upload, the meeting is unlocked after the upload.
    isLocked &&= !storedRecordings(subject).length
    return true
  } finally {
    recorder?.close()
    releaseMicrophone(microphoneUse)
    recordings.subject = undefined
    if (isLocked && meetingId) void releaseMeeting(meetingId)
  }
}

const silenceWarning = '离开应用期间可能没有录到声音，录音时请不要离开应用'
const errorTexts = {
  full: '手机存储空间不足，录音已停止',
  microphone: '麦克风被占用，录音已停止',
}

/** Stops the recording and uploads it. `trouble` explains in a dialog why it was stopped. */
export async function stopRecording(trouble?: string) {
  if (!endRecording.value) return
  const { subject } = recordings
  endRecording.value()
  endRecording.value = undefined
  await currentRecording
  if (trouble) void ask(trouble, { yes: '知道了', no: '' })
  await sendRecordings(subject)
}

/** Ends the recording at a sign-out. It is uploaded when its owner signs in again. */
watch(currentOwnerId, () => endRecording.value?.())
