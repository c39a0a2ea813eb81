/** Audio worklet that passes on sound from the microphone in blocks of about 0.1 s. */
const blockSize = 4096

class Tap extends AudioWorkletProcessor {
  block = new Float32Array(blockSize)
  length = 0

  constructor() {
    super()
    this.port.onmessage = ({ data }) => (this.listener = data)
  }

  process([[samples]]) {
    if (!samples) return true
    this.block.set(samples, this.length)
    this.length += samples.length
    if (this.length === blockSize) {
      this.listener?.postMessage(this.block)
      this.length = 0
    }
    return true
  }
}

registerProcessor('tap', Tap)
