import { shallowRef } from 'vue'

/** A use of the microphone, such as a call or the recording of a meeting. */
export interface MicrophoneUse {
  /** Error message for other uses that want the microphone in the meantime. Without it, they take over. */
  busyMessage?: string
  /** Called when another use takes over the microphone. */
  end?: () => void
}

const current = shallowRef<MicrophoneUse>()

/** Whether a call or a long recording uses the microphone. Nothing may interrupt these. */
export const isRecording = () => !!current.value?.busyMessage

/** Reserves the microphone for one use at a time. Returns an error message if it is busy. */
export function takeMicrophone(use: MicrophoneUse) {
  if (current.value === use) return
  if (current.value?.busyMessage) return current.value.busyMessage
  current.value?.end?.()
  current.value = use
}

export function releaseMicrophone(use: MicrophoneUse) {
  if (current.value === use) current.value = undefined
}
