import type { AttachmentItem } from '@/api/records/common'
import { attachmentsOf, fileAddress } from '@/components/files/attachments'

/** The addresses of a product's pictures. Its list holds files or their mere paths. */
export const picturesOf = (picture: string) =>
  (attachmentsOf(picture) as (AttachmentItem | string)[]).map(file =>
    fileAddress(typeof file === 'string' ? { url: file } : file),
  )
