import { showOver } from '@/app/overlay'

/** Pictures to swipe through and to zoom into. */
export const showPictures = async (pictures: string[], start = 0) =>
  showOver((await import('./PictureViewer.vue')).default, { pictures, start })

/** Plays a film or a sound over the page. */
export const playMedia = async (address: string, name = '') =>
  showOver((await import('./MediaViewer.vue')).default, { address, name })
