import { onUnmounted, watch } from 'vue'
import { usePageState } from '@/app/navigation/pageState'
import { toast, sysToast } from '@/app/toasts'
import { onBack } from '@/app/navigation/pageStack'
import { ask } from '@/components/dialogs/ask'
import { startRecording, stopRecording, useRecording } from './recorder'
import type { Subject } from './unsentRecordings'

/** Records sound on a page. "Back" first asks whether to stop. `maxDuration` limits each recording, in seconds. */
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
  // Stops the recording, since the user wouldn't notice it without this page.
  let isLeft = false
  onUnmounted(() => {
    isLeft = true
    if (isRecording.value) void stopRecording()
  })
  const start = () =>
    startRecording({ subject, longest: Number(maxDuration) * 1000, isWanted: () => !isLeft })

  /** Returns false while recording, and shows `refusal`. */
  function checkNotRecording(refusal: string) {
    if (isRecording.value) toast(refusal)
    return !isRecording.value
  }
  return { ...recording, start, checkNotRecording }
}

export const stopBeforeNotes = '请先结束当前录音之后，再进行编辑'
