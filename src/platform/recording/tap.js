/** Hands on what the microphone hears, about a tenth of a second at a time. It runs beside the page. */
const size = 4096

class Tap extends AudioWorkletProcessor {
  block = new Float32Array(size)
  length = 0

  constructor() {
    super()
    this.port.onmessage = ({ data }) => (this.listener = data)
  }

  process([[samples]]) {
    if (!samples) return true
    this.block.set(samples, this.length)
    this.length += samples.length
    if (this.length === size) {
      this.listener?.postMessage(this.block)
      this.length = 0
    }
    return true
  }
}

registerProcessor('tap', Tap)
