// @vitest-environment jsdom
import { effectScope } from 'vue'
import { expect, it, vi } from 'vitest'
import { useRecorder } from './recorder'

it.each([
  { name: 'finishes the recording', pieces: ['sound'], duration: 5000 },
  { name: 'waits for sound that arrives late', pieces: ['', 'sound'], duration: 5000 },
  { name: 'reports lost sound', pieces: [''], duration: 0 },
])('$name when the microphone is gone, such as that of a headset', async ({ pieces, duration }) => {
  const recorders: FakeRecorder[] = []
  class FakeRecorder {
    static isTypeSupported = () => true
    state = 'inactive'
    onstop: (() => void) | null = null
    ondataavailable: (event: { data: Blob }) => void = () => {}
    constructor() {
      recorders.push(this)
    }
    start() {
      this.state = 'recording'
    }
    stop() {
      if (this.state === 'inactive') throw new Error('inactive')
      this.state = 'inactive'
      for (const piece of pieces)
        queueMicrotask(() => {
          this.ondataavailable({ data: new Blob([piece]) })
          this.onstop?.()
        })
    }
  }
  const node = { connect() {}, fftSize: 1, getFloatTimeDomainData() {} }
  class FakeContext {
    createAnalyser = () => node
    createMediaStreamSource = () => node
    close() {}
  }
  vi.useFakeTimers()
  vi.stubGlobal('MediaRecorder', FakeRecorder)
  vi.stubGlobal('AudioContext', FakeContext)
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: async () => ({ getTracks: () => [] }) } })
  const onStop = vi.fn()
  const { start, recording } = effectScope().run(() => useRecorder({ onStop }))!
  await start()
  vi.advanceTimersByTime(5000)
  recorders[0].stop()
  await vi.advanceTimersByTimeAsync(1000)
  expect(onStop).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ duration }))
  expect(recording.value).toBe(false)
})
