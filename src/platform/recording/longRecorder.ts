import type { RecordingOrder, RecordingReport } from './encoder'
import tap from './tap.js?url&no-inline'

interface Listeners {
  /** A recording has begun, or has become longer. Milliseconds. */
  onTime: (name: string, duration: number) => void
  /** The phone has taken the microphone away, or is full. What was recorded by then is kept. */
  onTrouble: (reason: 'microphone' | 'full') => void
}

/**
 * Opens the microphone for recordings that may last for hours. They are kept on the device while they are made, in
 * mp3, which all players know. Fails when the user refuses the microphone.
 */
export async function openLongRecorder({ onTime, onTrouble }: Listeners) {
  const microphone = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } })
  const context = new AudioContext()
  const worker = new Worker(new URL('./encoder.ts', import.meta.url), { type: 'module' })
  let isOpen = true
  let ended = () => {}

  function close() {
    if (!isOpen) return
    isOpen = false
    worker.terminate()
    void context.close()
    for (const track of microphone.getTracks()) track.stop()
  }
  const lose = () => isOpen && onTrouble('microphone')

  try {
    await context.audioWorklet.addModule(tap)
    await context.resume()
  } catch (error) {
    close()
    throw error
  }
  worker.onmessage = ({ data }: MessageEvent<RecordingReport>) => {
    if ('ended' in data) ended()
    else if ('full' in data) onTrouble('full')
    else onTime(data.name, data.duration)
  }
  for (const track of microphone.getTracks()) track.onended = track.onmute = lose
  // A call takes the sound away from iPhones, and leaves the microphone open.
  context.onstatechange = () => context.state !== 'running' && lose()

  return {
    begin(order: Omit<RecordingOrder, 'rate' | 'sound'>) {
      if (microphone.getTracks().some(({ readyState }) => readyState === 'ended'))
        throw new Error('The microphone is gone')
      const { port1, port2 } = new MessageChannel()
      const listener = new AudioWorkletNode(context, 'tap')
      listener.port.postMessage(port1, [port1])
      const { sampleRate: rate } = context
      worker.postMessage({ ...order, rate, sound: port2 } satisfies RecordingOrder, [port2])
      // It is silent, but only what leads to the speaker is sure to run.
      context.createMediaStreamSource(microphone).connect(listener).connect(context.destination)
    },
    /** Settles once everything is kept. */
    async end() {
      const kept = new Promise<void>(resolve => (ended = resolve))
      worker.postMessage('end')
      await kept
      close()
    },
    close,
  }
}
