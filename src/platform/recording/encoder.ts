import { Mp3Encoder } from '@breezystack/lamejs'
import { randomId } from '../randomId'
import { storeChunk } from './storedRecordings'

/** Runs in a worker: makes mp3 of what the microphone hears, and keeps it on the device as it comes. */

export interface RecordingOrder {
  owner: string
  subject: string
  /** Milliseconds of a recording: then the next one begins, with no sound lost between them. */
  longest: number
  /** Samples in a second. */
  rate: number
  /** Brings the sound. */
  sound: MessagePort
}

export type RecordingReport =
  /** How long the recording is by now. A new name says that it has begun. */
  | { name: string; duration: number }
  /** Everything is kept. */
  | { ended: true }
  /** Nothing more can be kept. */
  | { full: true }

const kilobits = 48
/** Samples that the encoder takes at once: of more it loses some. */
const most = 1152
/** Seconds of a piece: so much is lost when the app is closed. */
const pieceLength = 2

const tell = (report: RecordingReport) => postMessage(report)

let order: RecordingOrder | undefined
let recording: Recording | undefined
let writing: Promise<unknown> = Promise.resolve()

class Recording {
  readonly name = `${Date.now()}-${randomId()}`
  private readonly encoder: Mp3Encoder
  private pieces: Uint8Array<ArrayBuffer>[] = []
  private samples = 0
  private kept = 0

  constructor(private readonly order: RecordingOrder) {
    this.encoder = new Mp3Encoder(1, order.rate, kilobits)
    this.report()
  }

  get duration() {
    return Math.round((1000 * this.samples) / this.order.rate)
  }

  private report() {
    tell({ name: this.name, duration: this.duration })
  }

  add(sound: Float32Array) {
    const whole = Int16Array.from(sound, value => Math.max(-1, Math.min(1, value)) * 0x7fff)
    for (let start = 0; start < whole.length; start += most)
      this.pieces.push(new Uint8Array(this.encoder.encodeBuffer(whole.subarray(start, start + most))))
    this.samples += sound.length
    this.report()
    if (this.samples - this.kept >= pieceLength * this.order.rate) this.keep()
  }

  end() {
    this.pieces.push(new Uint8Array(this.encoder.flush()))
    this.keep()
  }

  private keep() {
    const sound = new Blob(this.pieces)
    this.pieces = []
    // The end of the sound gets a place of its own, however short it is.
    this.kept = Math.max(this.samples, this.kept + 1)
    const { owner, subject, rate } = this.order
    const end = (1000 * this.kept) / rate
    writing = writing
      .then(async () => storeChunk([owner, subject, this.name, end], await sound.arrayBuffer()))
      .catch(error => {
        console.error('A recording could not be kept', error)
        tell({ full: true })
      })
  }
}

function hear({ data }: MessageEvent<Float32Array>) {
  if (!order) return
  recording ??= new Recording(order)
  recording.add(data)
  if (recording.duration < order.longest) return
  recording.end()
  recording = undefined
}

onmessage = ({ data }: MessageEvent<RecordingOrder | 'end'>) => {
  if (data !== 'end') {
    order = data
    order.sound.onmessage = hear
    return
  }
  recording?.end()
  recording = order = undefined
  void writing.then(() => tell({ ended: true }))
}
