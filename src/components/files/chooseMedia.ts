import { toast } from '@/app/toasts'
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

/** The first ones of what was chosen. The user is told how many others there were. */
export function limitFiles(files: File[], count: number, name = '个文件') {
  const surplus = files.length - count
  if (surplus > 0) toast(`最多添加${count}${name}，后面的${surplus}${name[0]}未添加`)
  return files.slice(0, count)
}

/** Pictures from album or camera; none when the user cancels. Of more than `count` the first ones count. */
export async function choosePictures({ sources = anySource, count = Infinity } = {}) {
  const source = await sourceOf(sources)
  const pictures = source ? await chooseImages({ source, count: count === 1 ? 1 : Infinity }) : []
  return limitFiles(pictures, count, '张图片')
}

export async function chooseVideoFile() {
  const source = await sourceOf(anySource)
  return source && chooseVideo({ source })
}
