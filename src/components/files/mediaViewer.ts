import type { Component } from 'vue'
import { showOverlay } from '@/app/navigation/overlay'
import { topPage } from '@/app/navigation/pageStack'

let latest: Promise<unknown>

/** On a slow line the user may have left before the viewer came, or tapped twice. */
async function show(viewer: Promise<{ default: Component }>, props: Record<string, unknown>) {
  const page = topPage()
  latest = viewer
  const { default: component } = await viewer
  if (page === topPage() && latest === viewer) showOverlay(component, props)
}

/** Pictures to swipe through and to zoom into. `canSave`: whether the user may download them. */
export const showPictures = (pictures: string[], start = 0, canSave = true) =>
  show(import('./PictureViewer.vue'), { pictures, start, canSave })

/** For clicks on a text: enlarges the picture that was tapped, unless it belongs to a link, a button or a field. */
export function enlargePicture(event: Event) {
  const [picture] = event.composedPath()
  if (!(picture instanceof HTMLImageElement) || picture.closest('a, button, .description')) return
  const pictures = [...picture.closest('.rich-text')!.querySelectorAll('img')]
  void showPictures(
    pictures.map(({ src }) => src),
    pictures.indexOf(picture),
  )
}

/** Plays a film or a sound over the page. */
export const playMedia = (address: string, name = '', canSave = true) =>
  show(import('./MediaViewer.vue'), { address, name, canSave })
