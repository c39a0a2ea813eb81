import { Mp3Encoder } from '@breezystack/lamejs'
import { randomId } from '../randomId'
import { storeChunk } from './storedRecordings'

/** Web worker that converts sound from the microphone to mp3 and stores it on the device while recording. */

export interface RecordingOptions {
  owner: string
  subject: string
  /** Maximum duration of a recording, in ms. Then the next one begins, without a gap. */
  maxDuration: number
  sampleRate: number
  soundPort: MessagePort
}

export type RecordingReport =
  /** The worker is loaded. */
  | { ready: true }
  /** Current duration in ms. A new name means that a new recording has begun. */
  | { name: string; duration: number }
  /** Sent after the last attempt to store sound, even if it failed. */
  | { ended: true }
  /** Sound could not be stored, probably since the device is full. */
  | { full: true }

const bitRate = 48
/** Maximum number of samples per call: the encoder loses some if it gets more. */
const encoderBlockSize = 1152
/** In seconds. If the app is closed, the last chunk is lost. */
const chunkDuration = 2

const send = (report: RecordingReport) => postMessage(report)

let options: RecordingOptions | undefined
let recording: Recording | undefined
let pendingWrites: Promise<unknown> = Promise.resolve()

class Recording {
  readonly name = `${Date.now()}-${randomId()}`
  private readonly encoder: Mp3Encoder
  private chunks: Uint8Array<ArrayBuffer>[] = []
  private samples = 0
  private storedSamples = 0

  constructor(private readonly options: RecordingOptions) {
    this.encoder = new Mp3Encoder(1, options.sampleRate, bitRate)
    this.report()
  }

  get duration() {
    return Math.round((1000 * this.samples) / this.options.sampleRate)
  }

  private report() {
    send({ name: this.name, duration: this.duration })
  }

  add(samples: Float32Array) {
    const pcm = Int16Array.from(samples, value => Math.max(-1, Math.min(1, value)) * 0x7fff)
    for (let start = 0; start < pcm.length; start += encoderBlockSize)
      this.chunks.push(
        new Uint8Array(this.encoder.encodeBuffer(pcm.subarray(start, start + encoderBlockSize))),
      )
    this.samples += samples.length
    this.report()
    if (this.samples - this.storedSamples >= chunkDuration * this.options.sampleRate) this.store()
  }

  end() {
    this.chunks.push(new Uint8Array(this.encoder.flush()))
    this.store()
  }

  private store() {
    const chunk = new Blob(this.chunks)
    this.chunks = []
    // The end time is part of the chunk's key, so it must increase, even if the last chunk has no samples.
    this.storedSamples = Math.max(this.samples, this.storedSamples + 1)
    const { owner, subject, sampleRate } = this.options
    const end = (1000 * this.storedSamples) / sampleRate
    pendingWrites = pendingWrites
      .then(async () => storeChunk([owner, subject, this.name, end], await chunk.arrayBuffer()))
      .catch(error => {
        console.error('A recording could not be kept', error)
        send({ full: true })
      })
  }
}

function receiveSound({ data }: MessageEvent<Float32Array>) {
  if (!options) return
  recording ??= new Recording(options)
  recording.add(data)
  if (recording.duration < options.maxDuration) return
  recording.end()
  recording = undefined
}

onmessage = ({ data }: MessageEvent<RecordingOptions | 'end'>) => {
  if (data !== 'end') {
    options = data
    options.soundPort.onmessage = receiveSound
    return
  }
  recording?.end()
  recording = options = undefined
  void pendingWrites.then(() => send({ ended: true }))
}

send({ ready: true })
