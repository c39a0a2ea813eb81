import type { AttachmentItem } from '@/api/records/common'
import { isPictureName, isStoredFile, canEditOnline, storedPath, withPrefix } from '@/app/files/fileNames'
import { decodeSafely } from '@/app/formatting/values'
import { useSignedIn } from '@/stores/signedIn'

/** Value of an input for files: a list, or the same list as JSON, as stored in records. */
export type AttachmentsValue = AttachmentItem[] | string | null | undefined

/** Files on other servers, which old records may have, are ignored: those servers could see who opens the record. */
const isExternal = ({ url }: Partial<AttachmentItem>) =>
  /^(https?:)?\/\//i.test(url ?? '') && !isStoredFile(url!)

export function attachmentsOf(value: AttachmentsValue): AttachmentItem[] {
  if (typeof value !== 'string') return value ?? []
  try {
    const list: unknown = value && JSON.parse(value)
    return Array.isArray(list) ? list.filter(item => !isExternal(item)) : []
  } catch {
    return []
  }
}

/** Returns the type and the drive id of a file. If it has neither, they are taken from its URL. */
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

/** Returns the full URL of a stored file. */
export const fileAddress = ({ url = '', defaultUrl }: Partial<AttachmentItem>, prefix = '') =>
  defaultUrl ? url : withPrefix(prefix || sessionUrlPrefix(), storedPath(url))

export const isPicture = ({ url, type }: Partial<AttachmentItem>) =>
  isPictureName(url) || isPictureName(`.${type}`)

const maxOnlineSize = 45 * 1024 * 1024

/** Returns whether a file can be edited online, and whether it can be previewed. */
export function fileActions(file: AttachmentItem) {
  const { type, pkid } = fileInfo(file)
  const isSmall = (file.size ?? 0) < maxOnlineSize
  return { edit: canEditOnline(type) && Boolean(pkid) && isSmall, preview: !canEditOnline(type) || isSmall }
}

/**
 * Splits a file name, so that long names can be cut off before the extension. The query of a URL is removed, but a
 * "?" in the name is kept.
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
