import type { Component } from 'vue'
import { showOver } from '@/app/overlay'
import { topPage } from '@/app/pageStack'

/** On a slow line the user may have left before the viewer came. */
async function show(viewer: Promise<{ default: Component }>, props: Record<string, unknown>) {
  const page = topPage()
  const { default: component } = await viewer
  if (page === topPage()) showOver(component, props)
}

/** Pictures to swipe through and to zoom into. */
export const showPictures = (pictures: string[], start = 0) =>
  show(import('./PictureViewer.vue'), { pictures, start })

/** Plays a film or a sound over the page. */
export const playMedia = (address: string, name = '') => show(import('./MediaViewer.vue'), { address, name })
