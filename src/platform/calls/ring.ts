/** In seconds. */
const ringInterval = 3
const tones = [
  { at: 0, pitch: 660 },
  { at: 0.25, pitch: 880 },
  { at: 0.5, pitch: 660 },
  { at: 0.75, pitch: 880 },
]

/**
 * Rings and vibrates until the returned function is called. Browsers are silent until the user has touched the page.
 */
export function ring(loudness = 0.2) {
  const context = new AudioContext()
  function ringOnce() {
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
  context.resume().then(ringOnce, () => {})
  const repeating = setInterval(ringOnce, ringInterval * 1000)
  return () => {
    clearInterval(repeating)
    navigator.vibrate?.(0)
    void context.close()
  }
}
