/** Something that listens: a voice input, a call, the recording of a meeting. */
export interface MicrophoneUse {
  /** What the user is told who wants the microphone for something else. Without it, that takes the microphone over. */
  keeps?: string
  /** Ends it: something else begins. */
  end?: () => void
}

let current: MicrophoneUse | undefined

/** The microphone has one owner. Yields what to tell the user when it can't be had now. */
export function takeMicrophone(use: MicrophoneUse) {
  if (current === use) return
  if (current?.keeps) return current.keeps
  current?.end?.()
  current = use
}

export function leaveMicrophone(use: MicrophoneUse) {
  if (current === use) current = undefined
}
