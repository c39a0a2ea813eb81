import { chooseFiles, saveAs } from './files'
import { isIOS, onPhone } from './system'

export type MediaSource = 'album' | 'camera'

/** Pictures from the album, or one from the camera. An empty list when the user cancels. */
export const chooseImages = ({
  source = 'album',
  count = 9,
}: { source?: MediaSource; count?: number } = {}) =>
  chooseFiles({ accept: 'image/*', count, camera: source === 'camera' })

/** A video from the album or recorded now; nothing when the user cancels. */
export async function chooseVideo({ source = 'album' }: { source?: MediaSource } = {}) {
  const [video] = await chooseFiles({ accept: 'video/*', count: 1, camera: source === 'camera' })
  return video as File | undefined
}

/**
 * A smaller JPEG of a photo; the file itself when that would not save anything. The short side keeps `shortest` pixels,
 * so that long screenshots stay readable.
 */
export async function compressImage(file: File, { longest = 1920, shortest = 1080, quality = 0.8 } = {}) {
  if (/gif|svg/.test(file.type)) return file
  const picture = await createImageBitmap(file)
  const { width, height } = picture
  const scale = Math.min(1, Math.max(longest / Math.max(width, height), shortest / Math.min(width, height)))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const brush = canvas.getContext('2d')!
  brush.fillStyle = 'white'
  brush.fillRect(0, 0, canvas.width, canvas.height)
  brush.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  const smaller = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/jpeg', quality))
  if (!smaller || smaller.size >= file.size) return file
  return new File([smaller], file.name.replace(/\.\w+$|$/, '.jpg'), { type: 'image/jpeg' })
}

const albumName = 'Morvanta'

async function putIntoAlbum(kind: 'savePhoto' | 'saveVideo', path: string, fileName?: string) {
  const { Media } = await import('@capacitor-community/media')
  if (isIOS) return void (await Media[kind]({ path }))
  const ownAlbum = async () =>
    (await Media.getAlbums()).albums.find(album => album.name === albumName)?.identifier
  if (!(await ownAlbum())) await Media.createAlbum({ name: albumName })
  await Media[kind]({ path, albumIdentifier: await ownAlbum(), fileName })
}

/** Puts a picture into the phone's album, which names it by the time if `name` is missing; a browser downloads it. */
export const saveImage = async (address: string, name?: string) =>
  onPhone ? putIntoAlbum('savePhoto', address, name) : saveAs(address, name ?? 'picture')

/** Puts the film that `download` has fetched into the phone's album. */
export const saveVideo = async () =>
  putIntoAlbum('saveVideo', await (await import('./phoneFiles')).downloadedFile())
