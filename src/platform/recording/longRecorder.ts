import type { RecordingOptions, RecordingReport } from './encoder'
import tap from './tap.js?url&no-inline'

interface Listeners {
  /** Called when a recording begins and while it gets longer. `duration` is in ms. */
  onTime: (name: string, duration: number) => void
  /** The microphone was taken away, or the device is full. The caller should end the recording. */
  onTrouble: (reason: 'microphone' | 'full') => void
}

/**
 * Opens the microphone for recordings of several hours. They are stored on the device while recording, as mp3, which
 * all players support. Rejects if the user denies access.
 */
export async function openLongRecorder({ onTime, onTrouble }: Listeners) {
  const microphone = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
  const context = new AudioContext()
  const worker = new Worker(new URL('./encoder.ts', import.meta.url), { type: 'module' })
  const encoderLoaded = new Promise((resolve, reject) => {
    worker.onmessage = resolve
    worker.onerror = () => reject(new Error('The encoder could not be loaded'))
  })
  let isOpen = true
  let onEnded = () => {}

  function close() {
    if (!isOpen) return
    isOpen = false
    worker.terminate()
    void context.close()
    for (const track of microphone.getTracks()) track.stop()
  }
  const reportLoss = () => isOpen && onTrouble('microphone')

  try {
    await Promise.all([context.audioWorklet.addModule(tap), encoderLoaded])
    await context.resume()
  } catch (error) {
    close()
    throw error
  }
  worker.onmessage = ({ data }: MessageEvent<RecordingReport>) => {
    if ('ended' in data) onEnded()
    else if ('full' in data) onTrouble('full')
    else if ('name' in data) onTime(data.name, data.duration)
  }
  for (const track of microphone.getTracks()) track.onended = track.onmute = reportLoss
  // Phone calls silence the app on iPhones, but leave the microphone open.
  context.onstatechange = () => context.state !== 'running' && reportLoss()

  return {
    begin(options: Omit<RecordingOptions, 'sampleRate' | 'soundPort'>) {
      if (microphone.getTracks().some(({ readyState }) => readyState === 'ended'))
        throw new Error('The microphone is gone')
      const { port1, port2 } = new MessageChannel()
      const listener = new AudioWorkletNode(context, 'tap')
      listener.port.postMessage(port1, [port1])
      const { sampleRate } = context
      worker.postMessage({ ...options, sampleRate, soundPort: port2 } satisfies RecordingOptions, [port2])
      // The recorder outputs silence, but browsers only run nodes that are connected to the speaker.
      context.createMediaStreamSource(microphone).connect(listener).connect(context.destination)
    },
    /** Resolves after the rest of the sound was stored, or storing it has failed. */
    async end() {
      const allStored = new Promise<void>(resolve => (onEnded = resolve))
      worker.postMessage('end')
      await allStored
      close()
    },
    close,
  }
}
