import type { ImagePayload } from '@/chat/client/types'

/** The sides of a picture that is not loaded yet: from its record, or from its stored name ("…_800x600.jpg"). */
export function pictureSize({ url, width, height }: ImagePayload['imageInfoArray'][number]) {
  if (width && height) return { width, height }
  const [, inName, besideIt] = /_(\d+)x(\d+)\.\w+(?=$|[?#])/.exec(url) ?? []
  return inName && Number(inName) && Number(besideIt)
    ? { width: Number(inName), height: Number(besideIt) }
    : undefined
}
