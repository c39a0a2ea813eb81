import { computed, reactive, ref, watch } from 'vue'
import { toast } from '@/app/toasts'
import { soundLength, usePlayer } from '@/platform/player'

/** Durations of recordings in seconds, by URL. */
const durations = reactive(new Map<string, number>())

export const recordingUrls = (attachment = '') =>
  attachment
    .split(',')
    .map(address => address.trim())
    .filter(Boolean)

const totalDuration = (addresses: string[]) =>
  addresses.reduce((total, address) => total + (durations.get(address) ?? 0), 0)

/** Total duration of recordings. It grows while their durations are loaded. */
export function useTotalDuration(addresses: () => string[]) {
  watch(
    addresses,
    list => {
      for (const address of list)
        if (!durations.get(address)) void soundLength(address).then(length => durations.set(address, length))
    },
    { immediate: true },
  )
  return computed(() => totalDuration(addresses()))
}

/** Plays the recordings of a meeting one after the other. */
export function useRecordings(addresses: () => string[]) {
  const total = useTotalDuration(addresses)
  const index = ref(0)
  const { state, play, pause } = usePlayer({ onEnd: next })

  function next() {
    if (index.value + 1 < addresses().length) void play(addresses()[++index.value])
  }
  // Skips recordings that can't be played. Offline, all of them fail: the next tap starts with the first one again.
  watch(
    () => state.failed,
    failed => {
      if (!failed) return
      if (index.value + 1 < addresses().length) return next()
      index.value = 0
      toast('录音无法播放，请稍后重试')
    },
  )

  watch(
    () => state.duration,
    duration => duration && durations.set(state.address, duration),
  )

  const position = computed(() => totalDuration(addresses().slice(0, index.value)) + state.position)
  const toggle = () => (state.playing ? pause() : void play(addresses()[index.value]))
  return { total, position, isPlaying: computed(() => state.playing), toggle }
}
