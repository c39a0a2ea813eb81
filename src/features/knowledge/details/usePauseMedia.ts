import { watch } from 'vue'
import { onHide } from '@/app/navigation/pageStack'
import { call } from '@/features/calls/callKit'

/** Pauses videos and sounds when another page covers theirs, and when a call begins. */
export function usePauseMedia(area: () => HTMLElement | null | undefined) {
  const pause = () =>
    area()
      ?.querySelectorAll<HTMLMediaElement>('video, audio')
      .forEach(media => media.pause())
  onHide(pause)
  watch(call, call => call && pause())
}
