import type { AttachmentItem } from '@/api/records/common'
import { isPictureName, isStoredFile, canEditOnline, storedPath, withPrefix } from '@/app/files/fileNames'
import { decodeSafely } from '@/app/formatting/values'
import { useSignedIn } from '@/stores/signedIn'

/** What a file field holds: a list, or the JSON text of one as records keep it. */
export type AttachmentsValue = AttachmentItem[] | string | null | undefined

/** Earlier versions took files of other servers: everybody who opens the record would load them. */
const isElsewhere = ({ url }: Partial<AttachmentItem>) =>
  /^(https?:)?\/\//i.test(url ?? '') && !isStoredFile(url!)

export function attachmentsOf(value: AttachmentsValue): AttachmentItem[] {
  if (typeof value !== 'string') return value ?? []
  try {
    const list: unknown = value && JSON.parse(value)
    return Array.isArray(list) ? list.filter(item => !isElsewhere(item)) : []
  } catch {
    return []
  }
}

/** The type and the cloud-drive id. Entries that carry neither have them in their address. */
export function fileInfo({ type, pkid, url = '' }: Partial<AttachmentItem>) {
  if (type || pkid) return { type: type ?? '', pkid }
  const query = url.lastIndexOf('?')
  const [, ...parts] = url.split('?')
  return {
    type: url.slice(url.lastIndexOf('.', query < 0 ? undefined : query) + 1, query < 0 ? undefined : query),
    pkid: parts.length ? parts.join('?').split('=').at(-1) : undefined,
  }
}

export const sessionUrlPrefix = () => useSignedIn().base?.urlPrefix ?? ''

/** The complete address of a stored file. */
export const fileAddress = ({ url = '', defaultUrl }: Partial<AttachmentItem>, prefix = '') =>
  defaultUrl ? url : withPrefix(prefix || sessionUrlPrefix(), storedPath(url))

export const isPicture = ({ url, type }: Partial<AttachmentItem>) =>
  isPictureName(url) || isPictureName(`.${type}`)

const largestOnline = 45 * 1024 * 1024

/** What the list offers for a file, beside downloading and deleting it. */
export function fileActions(file: AttachmentItem) {
  const { type, pkid } = fileInfo(file)
  const small = (file.size ?? 0) < largestOnline
  return { edit: canEditOnline(type) && Boolean(pkid) && small, preview: !canEditOnline(type) || small }
}

/**
 * The name in two pieces, so that a long one can be cut before its extension. The query of an address is no part of it,
 * a "?" of its own is.
 */
export function splitFileName({ name = '', type }: Partial<AttachmentItem>) {
  const [plain] = name.split(/\?(?=\w+=)/)
  const dot = plain.lastIndexOf('.')
  const extension = type || (dot < 0 ? '' : plain.slice(dot + 1).split('?')[0])
  return {
    name: decodeSafely(dot < 0 ? plain : plain.slice(0, dot)),
    extension: extension && `.${extension}`,
  }
}
