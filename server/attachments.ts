import { z } from 'zod'

/** What a request says of an uploaded file. */
export const attachment = z.object({
  uid: z.union([z.string(), z.number()]).default(0),
  name: z.string().max(300).default(''),
  url: z.string().max(2000).default(''),
  type: z.string().max(100).default(''),
  fileUrl: z.string().max(2000).optional(),
  pkid: z.coerce.string().max(64).optional(),
  size: z.number().optional(),
})
