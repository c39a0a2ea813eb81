import { onScopeDispose, readonly, ref } from 'vue'
import { releaseMicrophone, takeMicrophone, type MicrophoneUse } from './microphone'

export interface Recording {
  file: File
  /** In ms. 0 if the browser has lost the sound. */
  duration: number
}

export interface RecorderOptions extends Pick<MicrophoneUse, 'busyMessage'> {
  /** Maximum duration, in ms. */
  maxDuration?: number
  onStop: (recording: Recording) => void
}

/** In order of preference: most players support the first. */
const formats = [
  ['audio/mp4;codecs=mp4a.40.2', 'm4a'],
  ['audio/webm;codecs=opus', 'webm'],
  ['audio/mp4', 'm4a'],
]

/**
 * Records from the microphone. The recording is discarded if the calling component is unmounted or something else
 * takes over the microphone.
 */
export function useRecorder({ maxDuration = 60_000, busyMessage, onStop }: RecorderOptions) {
  const recording = ref(false)
  const seconds = ref(0)
  /** Current volume, from 0 to 1. */
  const level = ref(0)
  let startCount = 0
  /** Number of the last discarded recording. All before it are discarded too. */
  let lastDiscarded = 0
  let finish = () => {}
  const microphoneUse = { busyMessage, end: discard }

  /**
   * Returns an error message if the microphone is busy. Rejects if the user denies access. A running recording is
   * finished first and passed to `onStop`.
   */
  async function start() {
    finish()
    const problem = takeMicrophone(microphoneUse)
    if (problem) return problem
    const thisStart = ++startCount
    const microphone = await navigator.mediaDevices
      .getUserMedia({ audio: { channelCount: 1 } })
      .catch(error => {
        if (thisStart === startCount) releaseMicrophone(microphoneUse)
        throw error
      })
    const release = () => microphone.getTracks().forEach(track => track.stop())
    if (thisStart !== startCount) return void release()

    const [type, extension] = formats.find(([format]) => MediaRecorder.isTypeSupported(format)) ?? [
      '',
      'webm',
    ]
    let recorder: MediaRecorder
    try {
      recorder = new MediaRecorder(microphone, { mimeType: type, audioBitsPerSecond: 192_000 })
      recorder.start()
    } catch (error) {
      release()
      throw error
    }
    const chunks: Blob[] = []
    const startedAt = performance.now()
    const volumeMeter = openVolumeMeter(microphone)
    const ticker = setInterval(() => {
      const passed = performance.now() - startedAt
      seconds.value = Math.floor(passed / 1000)
      level.value = volumeMeter.level()
      if (passed >= maxDuration) stop()
    }, 100)
    let duration = 0
    finish = () => {
      finish = () => {}
      duration = Math.round(performance.now() - startedAt)
      clearInterval(ticker)
      if (recorder.state === 'recording') recorder.stop()
      recording.value = false
      level.value = 0
      releaseMicrophone(microphoneUse)
    }
    recorder.ondataavailable = ({ data }) => data.size && chunks.push(data)
    // When a headset is unplugged, recorders stop by themselves, but Safari's loses the sound.
    for (const track of microphone.getTracks()) track.onended = () => !duration && finish()
    recorder.onstop = async () => {
      recorder.onstop = null
      // This event may arrive before that of the track.
      if (!duration) finish()
      release()
      volumeMeter.close()
      // If the microphone is gone, Safari may send this event twice, and the sound only with the second. Very
      // short recordings may be empty in any case.
      if (!chunks.length && duration > 1000) await new Promise(resolve => setTimeout(resolve, 1000))
      const file = new File(chunks, `${Date.now()}.${extension}`, { type: type.split(';')[0] })
      if (thisStart > lastDiscarded) onStop({ file, duration: file.size && duration })
    }
    seconds.value = 0
    recording.value = true
  }

  /** Finishes the recording and passes it to `onStop`. If the microphone isn't open yet, nothing is recorded. */
  function stop() {
    if (recording.value) return finish()
    startCount++
    releaseMicrophone(microphoneUse)
  }

  function discard() {
    lastDiscarded = startCount
    stop()
  }

  onScopeDispose(discard)
  return {
    recording: readonly(recording),
    seconds: readonly(seconds),
    level: readonly(level),
    start,
    stop,
    discard,
  }
}

function openVolumeMeter(microphone: MediaStream) {
  const context = new AudioContext()
  const analyser = context.createAnalyser()
  context.createMediaStreamSource(microphone).connect(analyser)
  const wave = new Float32Array(analyser.fftSize)
  return {
    level() {
      analyser.getFloatTimeDomainData(wave)
      return Math.min(1, 4 * Math.sqrt(wave.reduce((sum, value) => sum + value * value, 0) / wave.length))
    },
    close: () => void context.close(),
  }
}
