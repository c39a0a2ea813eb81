import type { AttachmentItem } from '@/api/records/common'
import { attachmentsOf, fileAddress } from '@/components/files/attachments'

/** Pictures are stored as file records or as paths. */
export const pictureUrls = (picture: string) =>
  (attachmentsOf(picture) as (AttachmentItem | string)[]).map(file =>
    fileAddress(typeof file === 'string' ? { url: file } : file),
  )
