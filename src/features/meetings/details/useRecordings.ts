import { computed, reactive, ref, watch } from 'vue'
import { toast } from '@/app/toasts'
import { soundLength, usePlayer } from '@/platform/player'

/** The lengths of the stored recordings, in seconds, by their addresses. */
const lengths = reactive(new Map<string, number>())

export const addressesOf = (attachment = '') =>
  attachment
    .split(',')
    .map(address => address.trim())
    .filter(Boolean)

const sum = (addresses: string[]) =>
  addresses.reduce((total, address) => total + (lengths.get(address) ?? 0), 0)

/** How long stored recordings last together. It grows until all have said. */
export function useTotalLength(addresses: () => string[]) {
  watch(
    addresses,
    list => {
      for (const address of list)
        if (!lengths.get(address)) void soundLength(address).then(length => lengths.set(address, length))
    },
    { immediate: true },
  )
  return computed(() => sum(addresses()))
}

/** Plays the recordings of a meeting one after the other. */
export function useRecordings(addresses: () => string[]) {
  const total = useTotalLength(addresses)
  const index = ref(0)
  const { state, play, pause } = usePlayer({ onEnd: next })

  function next() {
    if (index.value + 1 < addresses().length) void play(addresses()[++index.value])
  }
  // Those behind one that can't be played are heard all the same. Without a line none is: the next tap begins anew.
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
    duration => duration && lengths.set(state.address, duration),
  )

  const position = computed(() => sum(addresses().slice(0, index.value)) + state.position)
  const toggle = () => (state.playing ? pause() : void play(addresses()[index.value]))
  return { total, position, isPlaying: computed(() => state.playing), toggle }
}
