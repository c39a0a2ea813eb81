import { onScopeDispose, reactive } from 'vue'

let current: HTMLAudioElement | undefined

/** Plays one sound at a time: starting one pauses the other. */
export function usePlayer({ onEnd }: { onEnd?: () => void } = {}) {
  const sound = new Audio()
  /** `position` and `duration` are in seconds. */
  const state = reactive({ address: '', playing: false, position: 0, duration: 0, failed: false })

  sound.onplay = () => (state.playing = true)
  sound.onpause = () => (state.playing = false)
  sound.ontimeupdate = () => (state.position = sound.currentTime)
  sound.onerror = () => Object.assign(state, { failed: Boolean(state.address), playing: false })
  sound.onended = () => {
    Object.assign(state, { playing: false, position: 0 })
    onEnd?.()
  }
  sound.ondurationchange = () => (state.duration = Number.isFinite(sound.duration) ? sound.duration : 0)

  /** Plays an address from the start, or resumes the current one. */
  async function play(address = state.address) {
    if (address !== state.address || state.failed) {
      Object.assign(state, { address, position: 0, duration: 0, failed: false })
      sound.src = address
    }
    if (current !== sound) current?.pause()
    current = sound
    await sound.play().catch(() => {})
  }

  const pause = () => sound.pause()

  function seek(seconds: number) {
    sound.currentTime = seconds
  }

  function stop() {
    pause()
    sound.removeAttribute('src')
    Object.assign(state, { address: '', position: 0, duration: 0, failed: false })
  }

  onScopeDispose(stop)
  return { state, play, pause, seek, stop }
}

const probeTimeout = 10_000

/** Returns the duration of a sound in seconds; 0 if it can't be played. */
export function soundLength(address: string) {
  const sound = new Audio()
  return new Promise<number>(resolve => {
    // On iPhones, the duration is 0 at first.
    sound.ondurationchange = () => sound.duration > 0 && sound.duration < Infinity && resolve(sound.duration)
    sound.onerror = () => resolve(0)
    setTimeout(() => resolve(0), probeTimeout)
    sound.preload = 'metadata'
    sound.src = address
  }).finally(() => sound.removeAttribute('src'))
}
