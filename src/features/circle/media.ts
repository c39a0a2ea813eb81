import type { AttachmentItem } from '@/api/records/common'
import { isVideoName } from '@/app/files/fileNames'

/** Converts URLs to the pictures and videos of a post. Phones need the extension to open or save them. */
export const toMediaItems = (addresses: string[]): AttachmentItem[] =>
  addresses.map((url, index) => ({
    uid: index,
    name: `${isVideoName(url) ? '视频' : '图片'}${index + 1}${/\.\w+$/.exec(url)?.[0] ?? ''}`,
    url,
    type: '',
  }))

/** Posts store their URLs joined by ",". */
export const parseMedia = (accessory: string) => toMediaItems(accessory.split(',').filter(Boolean))
