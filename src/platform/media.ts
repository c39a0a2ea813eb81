import { chooseFiles, saveAs } from './files'
import { isIOS, onPhone } from './system'

export type MediaSource = 'album' | 'camera'

/** Lets the user choose pictures from the album or take one. Returns an empty list if they cancel. */
export const chooseImages = ({
  source = 'album',
  count = 9,
}: { source?: MediaSource; count?: number } = {}) =>
  chooseFiles({ accept: 'image/*', count, camera: source === 'camera' })

/** Lets the user choose a video from the album or record one. Returns undefined if they cancel. */
export async function chooseVideo({ source = 'album' }: { source?: MediaSource } = {}) {
  const [video] = await chooseFiles({ accept: 'video/*', count: 1, camera: source === 'camera' })
  return video as File | undefined
}

/**
 * Converts a photo to a smaller JPEG. Returns the file itself if that isn't smaller, and for GIF and SVG. The short
 * side keeps at least `shortest` pixels, so that long screenshots stay readable.
 */
export async function compressImage(file: File, { longest = 1920, shortest = 1080, quality = 0.8 } = {}) {
  if (/gif|svg/.test(file.type)) return file
  const picture = await createImageBitmap(file)
  const { width, height } = picture
  const scale = Math.min(1, Math.max(longest / Math.max(width, height), shortest / Math.min(width, height)))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const context = canvas.getContext('2d')!
  context.fillStyle = 'white'
  context.fillRect(0, 0, canvas.width, canvas.height)
  context.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  const compressed = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/jpeg', quality))
  if (!compressed || compressed.size >= file.size) return file
  return new File([compressed], file.name.replace(/\.\w+$|$/, '.jpg'), { type: 'image/jpeg' })
}

const albumName = 'Morvanta'

async function saveToAlbum(kind: 'savePhoto' | 'saveVideo', path: string, fileName?: string) {
  const { Media } = await import('@capacitor-community/media')
  if (isIOS) return void (await Media[kind]({ path }))
  const ownAlbum = async () =>
    (await Media.getAlbums()).albums.find(album => album.name === albumName)?.identifier
  if (!(await ownAlbum())) await Media.createAlbum({ name: albumName })
  await Media[kind]({ path, albumIdentifier: await ownAlbum(), fileName })
}

/** Saves a picture in the phone's album; browsers download it. Without `name`, the album names it after the time. */
export const saveImage = async (address: string, name?: string) =>
  onPhone ? saveToAlbum('savePhoto', address, name) : saveAs(address, name ?? 'picture')

/** Adds the latest downloaded file, a video, to the phone's album. */
export const saveVideo = async () =>
  saveToAlbum('saveVideo', await (await import('./phoneFiles')).downloadedFile())
