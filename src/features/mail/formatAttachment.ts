import type { AttachmentItem } from '@/api/records/common'

/** A file of a mail: `wholeUrl` is what the next mail sends on. */
export type MailFile = AttachmentItem & { wholeUrl?: string }

/** The files of a mail, as fields and lists show them. */
export const formatAttachment = (attachment?: string | null): MailFile[] =>
  (attachment || '')
    .split(',')
    .filter(Boolean)
    .map((wholeUrl, index) => ({
      uid: index,
      wholeUrl,
      url: wholeUrl.replace(/^\w+:\/\/[^/]*/, ''),
      name: `附件${index}`,
      type: wholeUrl.slice(wholeUrl.lastIndexOf('.') + 1),
    }))
