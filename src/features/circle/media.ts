import type { AttachmentItem } from '@/api/records/common'
import { isVideoName } from '@/app/files/fileNames'

/** The pictures and videos of a post, from their addresses. Phones need the extension to open or save them. */
export const mediaOf = (addresses: string[]): AttachmentItem[] =>
  addresses.map((url, index) => ({
    uid: index,
    name: `${isVideoName(url) ? '视频' : '图片'}${index + 1}${/\.\w+$/.exec(url)?.[0] ?? ''}`,
    url,
    type: '',
  }))

/** As posts keep them, joined by ",". */
export const mediaIn = (accessory: string) => mediaOf(accessory.split(',').filter(Boolean))
