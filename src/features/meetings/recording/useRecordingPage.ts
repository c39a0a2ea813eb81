import { onUnmounted, watch } from 'vue'
import { usePageState } from '@/app/navigation/pageState'
import { toast, sysToast } from '@/app/toasts'
import { onBack } from '@/app/navigation/pageStack'
import { ask } from '@/components/dialogs/ask'
import { startRecording, stopRecording, useRecording } from './recorder'
import type { Subject } from './unsentRecordings'

/**
 * A page that records: while it does, there is no way back, and nothing else to do. `maxDuration` are the seconds of a
 * recording.
 */
export function useRecordingPage(subject: Subject, maxDuration: number | string) {
  const recording = useRecording(subject)
  const { isRecording } = recording

  const { restored: wasRecording, persist } = usePageState<boolean>('recording')
  watch(isRecording, persist)
  if (wasRecording) {
    persist(false)
    void sysToast('录音已中断，已保存')
  }

  onBack(() => {
    if (!isRecording.value) return false
    void ask('是否结束当前录音？', { yes: '结束' }).then(async yes => {
      if (yes) await stopRecording()
    })
    return true
  })
  // Nobody would see any more that it goes on, or begins.
  let isLeft = false
  onUnmounted(() => {
    isLeft = true
    if (isRecording.value) void stopRecording()
  })
  const start = () =>
    startRecording({ subject, longest: Number(maxDuration) * 1000, isWanted: () => !isLeft })

  /** Whether the page is free. If not, the user reads what to do. */
  function isFree(refusal: string) {
    if (isRecording.value) toast(refusal)
    return !isRecording.value
  }
  return { ...recording, start, isFree }
}

export const beforeNotes = '请先结束当前录音之后，在进行编辑'
