import type { Component } from 'vue'
import { showOverlay } from '@/app/navigation/overlay'
import { topPage } from '@/app/navigation/pageStack'

let latestViewer: Promise<unknown>

/** Shows a viewer, unless the user has left the page or tapped again before it was loaded. */
async function showViewer(viewer: Promise<{ default: Component }>, props: Record<string, unknown>) {
  const page = topPage()
  latestViewer = viewer
  const { default: component } = await viewer
  if (page === topPage() && latestViewer === viewer) showOverlay(component, props)
}

/** Shows pictures to swipe through and zoom. `canSave`: whether the user may download them. */
export const showPictures = (pictures: string[], start = 0, canSave = true) =>
  showViewer(import('./PictureViewer.vue'), { pictures, start, canSave })

/** Click handler for texts: enlarges the tapped picture, unless it is in a link, button or input. */
export function enlargePicture(event: Event) {
  const [picture] = event.composedPath()
  if (!(picture instanceof HTMLImageElement) || picture.closest('a, button, .description')) return
  const pictures = [...picture.closest('.rich-text')!.querySelectorAll('img')]
  void showPictures(
    pictures.map(({ src }) => src),
    pictures.indexOf(picture),
  )
}

export const playMedia = (address: string, name = '', canSave = true) =>
  showViewer(import('./MediaViewer.vue'), { address, name, canSave })
