import type { AttachmentItem } from '@/api/records/common'
import { decodeSafely } from '@/app/formatting/values'

/** "http://here/files/9f….pdf/报价.pdf": the stored path, and behind it what people call the file. */
const form = /(\/(?:files|folders)\/[^/]+)(?:\/(.*))?$/
const piecesOf = (address: string) => {
  const [, path = address, name] = form.exec(address) ?? []
  return { path, name }
}

const endingOf = (name: string) => /\.(\w+)$/.exec(name)?.[1] ?? ''

/** The files of a mail, as fields and lists show them. Earlier mails say no names. */
export const formatAttachment = (attachment?: string | null): AttachmentItem[] =>
  (attachment || '')
    .split(',')
    .filter(Boolean)
    .map((address, index) => {
      const { path, name } = piecesOf(address)
      const given = decodeSafely(name) || `附件${index}`
      const ending = endingOf(path)
      // In the drive a file may have lost its ending with a new name.
      const isWhole = !ending || given.toLowerCase().endsWith(`.${ending}`)
      const whole = isWhole ? given : `${given}.${ending}`
      return { uid: index, url: path, name: whole, type: endingOf(whole) }
    })

/** A "," parts the list, and the others end a path. */
const encoded = (name: string) => name.replace(/[%,/?#\\]/g, encodeURIComponent)

/** The same as a mail holds them. */
export const attachmentText = (files: AttachmentItem[]) =>
  files.map(({ url, name }) => [piecesOf(url).path, encoded(name)].filter(Boolean).join('/')).join()
