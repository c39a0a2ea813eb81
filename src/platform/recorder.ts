import { onScopeDispose, readonly, ref } from 'vue'

export interface Recording {
  file: File
  /** Milliseconds. */
  duration: number
}

export interface RecorderOptions {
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

/** Records from the microphone. When the calling component goes, a recording that is under way is dropped. */
export function useRecorder({ longest = 60_000, onStop }: RecorderOptions) {
  const recording = ref(false)
  const seconds = ref(0)
  /** How loud it is now, from 0 to 1. */
  const level = ref(0)
  let starts = 0
  let dropped = false
  let end = () => {}

  /** Fails when the user refuses the microphone. */
  async function start() {
    const mine = ++starts
    end()
    const microphone = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
    const release = () => microphone.getTracks().forEach(track => track.stop())
    if (mine !== starts) return release()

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
    }
    recorder.ondataavailable = ({ data }) => pieces.push(data)
    recorder.onstop = () => {
      release()
      sound.close()
      const name = `${Date.now()}.${ending}`
      if (!dropped) onStop({ file: new File(pieces, name, { type: type.split(';')[0] }), duration })
    }
    recorder.start()
    seconds.value = 0
    recording.value = true
  }

  /** Ends the recording and hands it to `onStop`. While the phone still opens the microphone, nothing is recorded. */
  function stop() {
    if (recording.value) end()
    else starts++
  }

  onScopeDispose(() => {
    dropped = true
    starts++
    end()
  })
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
