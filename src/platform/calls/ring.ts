/** Seconds. */
const pause = 3
const tones = [
  { at: 0, pitch: 660 },
  { at: 0.25, pitch: 880 },
  { at: 0.5, pitch: 660 },
  { at: 0.75, pitch: 880 },
]

/** Rings and shakes the phone. Yields the function that ends it. A browser is silent until its page was touched. */
export function ring(loudness = 0.2) {
  const context = new AudioContext()
  function once() {
    navigator.vibrate?.([400, 200, 400])
    if (context.state !== 'running') return
    for (const { at, pitch } of tones) {
      const tone = new OscillatorNode(context, { frequency: pitch })
      const volume = new GainNode(context, { gain: loudness })
      tone.connect(volume).connect(context.destination)
      tone.start(context.currentTime + at)
      tone.stop(context.currentTime + at + 0.2)
    }
  }
  context.resume().then(once, () => {})
  const repeating = setInterval(once, pause * 1000)
  return () => {
    clearInterval(repeating)
    navigator.vibrate?.(0)
    void context.close()
  }
}
