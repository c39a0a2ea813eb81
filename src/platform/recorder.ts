import { onScopeDispose, readonly, ref } from 'vue'
import { releaseMicrophone, takeMicrophone, type MicrophoneUse } from './microphone'

export interface Recording {
  file: File
  /** Milliseconds. */
  duration: number
}

export interface RecorderOptions extends Pick<MicrophoneUse, 'keeps'> {
  /** Milliseconds after which it stops by itself. */
  longest?: number
  onStop: (recording: Recording) => void
}

/** In the order in which most players know them. */
const formats = [
  ['audio/mp4;codecs=mp4a.40.2', 'm4a'],
  ['audio/webm;codecs=opus', 'webm'],
  ['audio/mp4', 'm4a'],
]

/**
 * Records from the microphone. When the calling component goes, or something else takes the microphone, a recording
 * that is under way is dropped.
 */
export function useRecorder({ longest = 60_000, keeps, onStop }: RecorderOptions) {
  const recording = ref(false)
  const seconds = ref(0)
  /** How loud it is now, from 0 to 1. */
  const level = ref(0)
  let starts = 0
  /** The latest start of which nobody wants to hear. */
  let dropped = 0
  let end = () => {}
  const use = { keeps, end: drop }

  /**
   * Yields what to tell the user when the microphone is taken. Fails when the user refuses it. A start while it
   * records hands over what there is and goes on with the next recording.
   */
  async function start() {
    end()
    const taken = takeMicrophone(use)
    if (taken) return taken
    const mine = ++starts
    const microphone = await navigator.mediaDevices
      .getUserMedia({ audio: { channelCount: 1 } })
      .catch(error => {
        if (mine === starts) releaseMicrophone(use)
        throw error
      })
    const release = () => microphone.getTracks().forEach(track => track.stop())
    if (mine !== starts) return void release()

    const [type, ending] = formats.find(([format]) => MediaRecorder.isTypeSupported(format)) ?? ['', 'webm']
    const recorder = new MediaRecorder(microphone, { mimeType: type, audioBitsPerSecond: 192_000 })
    const pieces: Blob[] = []
    const started = performance.now()
    const sound = listenTo(microphone)
    const ticker = setInterval(() => {
      const passed = performance.now() - started
      seconds.value = Math.floor(passed / 1000)
      level.value = sound.level()
      if (passed >= longest) stop()
    }, 100)
    let duration = 0
    end = () => {
      end = () => {}
      duration = Math.round(performance.now() - started)
      clearInterval(ticker)
      recorder.stop()
      recording.value = false
      level.value = 0
      releaseMicrophone(use)
    }
    recorder.ondataavailable = ({ data }) => pieces.push(data)
    recorder.onstop = () => {
      release()
      sound.close()
      const name = `${Date.now()}.${ending}`
      if (mine > dropped) onStop({ file: new File(pieces, name, { type: type.split(';')[0] }), duration })
    }
    recorder.start()
    seconds.value = 0
    recording.value = true
  }

  /** Ends the recording and hands it to `onStop`. While the phone still opens the microphone, nothing is recorded. */
  function stop() {
    if (recording.value) return end()
    starts++
    releaseMicrophone(use)
  }

  function drop() {
    dropped = starts
    stop()
  }

  onScopeDispose(drop)
  return { recording: readonly(recording), seconds: readonly(seconds), level: readonly(level), start, stop }
}

function listenTo(microphone: MediaStream) {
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
