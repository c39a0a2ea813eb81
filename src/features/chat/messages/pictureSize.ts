import type { ImagePayload } from '@/chat/client/types'

/** Size of a picture before it is loaded, from its fields or its file name ("…_800x600.jpg"). */
export function pictureSize({ url, width, height }: ImagePayload['imageInfoArray'][number]) {
  if (width && height) return { width, height }
  const [, widthInName, heightInName] = /_(\d+)x(\d+)\.\w+(?=$|[?#])/.exec(url) ?? []
  return widthInName && Number(widthInName) && Number(heightInName)
    ? { width: Number(widthInName), height: Number(heightInName) }
    : undefined
}
