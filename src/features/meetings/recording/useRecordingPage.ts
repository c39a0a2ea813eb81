import { onUnmounted } from 'vue'
import { $t } from '@/app/notices'
import { onBack } from '@/app/pageStack'
import { ask } from '@/components/dialogs/ask'
import { stopRecording, useRecording } from './recorder'
import type { Subject } from './unsent'

/** A page that records: while it does, there is no way back, and nothing else to do. */
export function useRecordingPage(subject: Subject) {
  const recording = useRecording(subject)
  const { isRecording } = recording

  onBack(() => {
    if (!isRecording.value) return false
    void ask('是否结束当前录音？', { yes: '结束' }).then(async yes => {
      if (yes) await stopRecording()
    })
    return true
  })
  // Nobody would see any more that it goes on.
  onUnmounted(() => isRecording.value && void stopRecording())

  /** Whether the page is free. If not, the user reads what to do. */
  function isFree(refusal: string) {
    if (isRecording.value) $t(refusal)
    return !isRecording.value
  }
  return { ...recording, isFree }
}

export const beforeNotes = '请先结束当前录音之后，在进行编辑'
