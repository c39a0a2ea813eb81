import { toast } from '@/app/toasts'
import { chooseImages, chooseVideo, type MediaSource } from '@/platform/media'
import { isAndroid } from '@/platform/system'

const anySource: MediaSource[] = ['album', 'camera']

/** Asks for album or camera on Android. On iPhones, the file dialog offers both. */
async function chooseSource(sources: MediaSource[]) {
  if (sources.length === 1 || !isAndroid) return sources[0]
  const { chooseOption } = await import('@/components/dialogs/chooseOption')
  const choice = await chooseOption(['拍摄', '从相册选择'])
  return choice && (choice === '拍摄' ? 'camera' : 'album')
}

/** Returns the first `count` files, and tells the user how many were left out. */
export function limitFiles(files: File[], count: number, name = '个文件') {
  const excess = files.length - count
  if (excess > 0) toast(`最多添加${count}${name}，后面的${excess}${name[0]}未添加`)
  return files.slice(0, count)
}

/** Lets the user choose or take up to `count` pictures. Returns an empty list if they cancel. */
export async function choosePictures({ sources = anySource, count = Infinity } = {}) {
  const source = await chooseSource(sources)
  const pictures = source ? await chooseImages({ source, count: count === 1 ? 1 : Infinity }) : []
  return limitFiles(pictures, count, '张图片')
}

export async function chooseVideoFile() {
  const source = await chooseSource(anySource)
  return source && chooseVideo({ source })
}
