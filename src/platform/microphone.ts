import { shallowRef } from 'vue'

/** Something that listens: a voice input, a call, the recording of a meeting. */
export interface MicrophoneUse {
  /** What the user is told who wants the microphone for something else. Without it, that takes the microphone over. */
  keeps?: string
  /** Ends it: something else begins. */
  end?: () => void
}

const current = shallowRef<MicrophoneUse>()

/** What is recorded now must not be disturbed: nothing rings into it. */
export const isRecording = () => !!current.value?.keeps

/** The microphone has one owner. Yields what to tell the user when it can't be had now. */
export function takeMicrophone(use: MicrophoneUse) {
  if (current.value === use) return
  if (current.value?.keeps) return current.value.keeps
  current.value?.end?.()
  current.value = use
}

export function releaseMicrophone(use: MicrophoneUse) {
  if (current.value === use) current.value = undefined
}
