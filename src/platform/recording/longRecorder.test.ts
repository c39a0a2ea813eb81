import { expect, it, vi } from 'vitest'
import { openLongRecorder } from './longRecorder'

it("closes the microphone if the encoder can't be loaded, since nothing would be stored", async () => {
  const stop = vi.fn()
  const getUserMedia = async () => ({ getTracks: () => [{ stop }] })
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  class AudioContext {
    audioWorklet = { addModule: async () => {} }
    async resume() {}
    async close() {}
  }
  class Worker {
    onerror = () => {}
    constructor() {
      setTimeout(() => this.onerror())
    }
    terminate() {}
  }
  vi.stubGlobal('AudioContext', AudioContext)
  vi.stubGlobal('Worker', Worker)
  await expect(openLongRecorder({ onTime() {}, onTrouble() {} })).rejects.toThrow()
  expect(stop).toHaveBeenCalled()
})
