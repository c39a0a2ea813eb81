import { z } from 'zod'
import { formatDate } from '../../src/app/formatting/dates'
import { readJson } from './responses'

const idText = z.string().min(1).max(64)
/** Id of a record, a person or a company. Phones send some as numbers. */
export const id = z.preprocess(value => (typeof value === 'number' ? String(value) : value), idText)
export const idOrNone = z
  .union([z.literal('').nullable(), id])
  .optional()
  .transform(value => value ?? '')
/** Comma-separated ids, as a list. */
export const ids = z
  .string()
  .transform(value => [...new Set(value.split(',').filter(Boolean))])
  .pipe(z.array(idText).max(5000))
/** Comma-separated ids of records that a request changes together. The app splits lists of more than 100. */
export const batchIds = z
  .string()
  .transform(value => [...new Set(value.split(',').filter(Boolean))])
  .refine(list => list.length <= 100, '一次最多操作100条')
export const idsOrNone = ids.nullish().transform(list => list ?? [])

/** Optional text. A missing value becomes an empty text. */
export const text = (max: number) =>
  z
    .string()
    .max(max)
    .nullish()
    .transform(value => value ?? '')
/** For texts from the editor: some hundred pages. A million characters blocked the server with each save. */
export const maxTextLength = 200_000
export const requiredText = (max: number) => z.string().trim().min(1).max(max)

/** One of a few numbers. The app uses numbers for kinds and states. */
export const oneOf = <Code extends number>(...codes: Code[]) => z.coerce.number().pipe(z.literal(codes))
/** Optional filter by a kind or state. 0 stands for all. */
export const numberFilter = z.coerce
  .number()
  .optional()
  .transform(value => value || undefined)

/** An existing day, such as "2025-03-05". */
export const day = z.iso.date()
/** Accepts local time, or UTC with a "Z". Returns local time, such as "2025-03-05 08:07:09". */
export const moment = z
  .string()
  .transform(value => ({ value, local: formatDate(value) }))
  // Refuses dates that don't exist, such as June 31, which is parsed as July 1.
  .refine(({ value, local }) => local && (value.includes('T') || local.startsWith(value)))
  .transform(({ local }) => local)
export const momentOrNone = z
  .union([z.literal('').nullable(), moment])
  .optional()
  .transform(value => value ?? '')

const ownFilePattern =
  /^(?:https?:\/\/[^/?#\\]+)?\/?((?:files\/[\w-]+(?:\.\w+)?|folders\/\d+)(?:\/[^/?#\\]+)?)$/i
/**
 * Path of a file or folder on this server, optionally followed by its display name: "/files/3f….pdf/报价(1).pdf". Files
 * of other servers are refused, since everybody who reads the record would load them. Phones may send the full URL.
 */
export const storedPath = z
  .string()
  .max(2000)
  .regex(ownFilePattern)
  .transform(address => `/${ownFilePattern.exec(address)![1]}`)
export const pathOrNone = z
  .union([z.literal('').nullable(), storedPath])
  .optional()
  .transform(path => path ?? '')
/** Maximum length of a list of files, in characters. 500 photos need 180,000. */
const maxFilesLength = 200_000
const tooManyFiles = '附件过多，请删减后重试'
/** Comma-separated paths of files on this server. */
export const paths = z
  .string()
  .nullish()
  .transform(value => value?.split(',').filter(Boolean) ?? [])
  .pipe(z.array(storedPath).max(500))
  .transform(list => list.join())
  .refine(list => list.length <= maxFilesLength, tooManyFiles)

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
  .refine(list => JSON.stringify(list).length <= maxFilesLength, tooManyFiles)
/** JSON text of a list of attachments, as most forms send it. An empty list becomes an empty text. */
export const files = z
  .string()
  .nullish()
  .transform(value => (value ? readJson(value) : []))
  .pipe(attachments)
  .transform(list => (list.length ? JSON.stringify(list) : ''))
