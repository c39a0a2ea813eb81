import { chooseImages, chooseVideo, type MediaSource } from '@/platform/media'
import { isAndroid } from '@/platform/system'

const anySource: MediaSource[] = ['album', 'camera']

/** The picture choosers of iOS and of browsers offer the camera themselves. */
async function sourceOf(sources: MediaSource[]) {
  if (sources.length === 1 || !isAndroid) return sources[0]
  const { chooseOption } = await import('@/components/dialogs/chooseOption')
  const choice = await chooseOption(['拍摄', '从相册选择'])
  return choice && (choice === '拍摄' ? 'camera' : 'album')
}

/** Pictures from album or camera; none when the user cancels. */
export async function choosePictures({ sources = anySource, count = 9 } = {}) {
  const source = await sourceOf(sources)
  return source ? chooseImages({ source, count }) : []
}

export async function chooseFilm() {
  const source = await sourceOf(anySource)
  return source && chooseVideo({ source })
}
