import type { AttachmentItem } from '@/api/records/common'
import { decodeSafely } from '@/app/formatting/values'

/** Path of a file, followed by its name: "http://here/files/9f….pdf/报价.pdf". */
const storedPath = /(\/(?:files|folders)\/[^/]+)(?:\/(.*))?$/
const splitAddress = (address: string) => {
  const [, path = address, name] = storedPath.exec(address) ?? []
  return { path, name }
}

const extensionOf = (name: string) => /\.(\w+)$/.exec(name)?.[1] ?? ''

/** Old mails contain no file names. */
export const parseAttachments = (attachment?: string | null): AttachmentItem[] =>
  (attachment || '')
    .split(',')
    .filter(Boolean)
    .map((address, index) => {
      const { path, name } = splitAddress(address)
      const baseName = decodeSafely(name) || `附件${index}`
      const extension = extensionOf(path)
      // After a rename in the cloud drive, the name may lack the extension.
      const hasExtension = !extension || baseName.toLowerCase().endsWith(`.${extension}`)
      const fullName = hasExtension ? baseName : `${baseName}.${extension}`
      return { uid: index, url: path, name: fullName, type: extensionOf(fullName) }
    })

/** Encodes ",", which separates the files, and characters that would end a path. */
const encodeName = (name: string) => name.replace(/[%,/?#\\]/g, encodeURIComponent)

export const formatAttachments = (files: AttachmentItem[]) =>
  files.map(({ url, name }) => [splitAddress(url).path, encodeName(name)].filter(Boolean).join('/')).join()
