import { z } from 'zod'
import { formatDate } from '../src/app/dates'
import { readJson } from './answers'

/** What the bodies and queries of all domains are made of. */

const idText = z.string().min(1).max(64)
/** Of a record, a person or a company. Phones send some as numbers. */
export const id = z.preprocess(value => (typeof value === 'number' ? String(value) : value), idText)
export const idOrNone = z
  .union([z.literal('').nullable(), id])
  .optional()
  .transform(value => value ?? '')
/** Ids that are joined by ",", as a list. */
export const ids = z
  .string()
  .transform(value => [...new Set(value.split(',').filter(Boolean))])
  .pipe(z.array(idText).max(5000))
/** The same in an address, of records that a request changes together. The app sends more in parts. */
export const batch = z
  .string()
  .transform(value => [...new Set(value.split(',').filter(Boolean))])
  .refine(list => list.length <= 100, '一次最多操作100条')
export const idsOrNone = ids.nullish().transform(list => list ?? [])

/** What may be left out: nothing counts as an empty text. */
export const text = (most: number) =>
  z
    .string()
    .max(most)
    .nullish()
    .transform(value => value ?? '')
/** Characters of a text from the editor: some hundred pages. A million of them held up the server with each save. */
export const longestText = 200_000
/** What has to be filled in. */
export const filled = (most: number) => z.string().trim().min(1).max(most)

/** One of a few numbers, as the app names kinds and states. */
export const oneOf = <Code extends number>(...codes: Code[]) => z.coerce.number().pipe(z.literal(codes))
/** A filter with such a number. The app asks for all with 0. */
export const orAll = z.coerce
  .number()
  .optional()
  .transform(value => value || undefined)

/** A day that exists, as "2025-03-05". */
export const day = z.iso.date()
/** Local text, or universal time with a "Z". It is kept as local text, "2025-03-05 08:07:09". */
export const moment = z
  .string()
  .transform(value => ({ value, local: formatDate(value) }))
  // The 31st of June becomes another day when it is read.
  .refine(({ value, local }) => local && (value.includes('T') || local.startsWith(value)))
  .transform(({ local }) => local)
export const momentOrNone = z
  .union([z.literal('').nullable(), moment])
  .optional()
  .transform(value => value ?? '')

const ownFile = /^(?:https?:\/\/[^/?#\\]+)?\/?((?:files\/[\w-]+(?:\.\w+)?|folders\/\d+)(?:\/[^/?#\\]+)?)$/i
/**
 * A file or folder of this server, also with what people call it behind: "/files/3f….pdf/报价(1).pdf". Whatever
 * records show or open is one, since an address elsewhere would be loaded by everybody who reads them. Phones may
 * send the whole address under which they reach the server.
 */
export const storedPath = z
  .string()
  .max(2000)
  .regex(ownFile)
  .transform(address => `/${ownFile.exec(address)![1]}`)
export const pathOrNone = z
  .union([z.literal('').nullable(), storedPath])
  .optional()
  .transform(path => path ?? '')
/** Characters of a list of files: 500 photos need 180,000. */
const longestFiles = 200_000
const tooManyFiles = '附件过多，请删减后重试'
/** Stored paths that are joined by ",". */
export const paths = z
  .string()
  .nullish()
  .transform(value => value?.split(',').filter(Boolean) ?? [])
  .pipe(z.array(storedPath).max(500))
  .transform(list => list.join())
  .refine(list => list.length <= longestFiles, tooManyFiles)

/** What a request says of an uploaded file. */
const attachment = z.object({
  uid: z.union([z.string().max(2000), z.number()]).default(0),
  name: z.string().max(300).default(''),
  url: storedPath,
  type: z.string().max(100).default(''),
  fileUrl: pathOrNone,
  pkid: z.coerce.string().max(64).optional(),
  size: z.number().optional(),
  status: z.string().max(20).optional(),
  createTime: z.string().max(30).optional(),
})
export const attachments = z
  .array(attachment)
  .max(500)
  .refine(list => JSON.stringify(list).length <= longestFiles, tooManyFiles)
/** JSON text of such a list, as most forms send it; nothing for an empty one. */
export const files = z
  .string()
  .nullish()
  .transform(value => (value ? readJson(value) : []))
  .pipe(attachments)
  .transform(list => (list.length ? JSON.stringify(list) : ''))
