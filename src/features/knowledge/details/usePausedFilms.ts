import { watch } from 'vue'
import { onHide } from '@/app/navigation/pageStack'
import { call } from '@/features/calls/callKit'

/** Films and sounds stop when another page covers theirs, and for a call. */
export function usePausedFilms(area: () => HTMLElement | null | undefined) {
  const pause = () =>
    area()
      ?.querySelectorAll<HTMLMediaElement>('video, audio')
      .forEach(film => film.pause())
  onHide(pause)
  watch(call, call => call && pause())
}
