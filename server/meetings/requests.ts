import { z } from 'zod'
import { listQuery } from '../http/responses'
import { id, idOrNone, momentOrNone, oneOf } from '../http/fields'
import { withoutPlaceholders } from './transcript'

/** In characters, for each text of a meeting. */
export const maxMeetingTextLength = 1_000_000
const longText = z.string().max(maxMeetingTextLength).nullish()
const texts = z.object({ remark: longText, attachmentText: longText, aiAttachmentText: longText })
const minutes = z.coerce.number().int().min(5).max(120).multipleOf(5)

/** Fields that are left out stay unchanged. */
export const meetingForm = texts.extend({
  meetingId: idOrNone,
  /** The phone's id for a new memo. Requests with the same id create only one. */
  id: idOrNone,
  meetingName: z.string().trim().max(200).nullish(),
  meetingType: oneOf(1, 2).default(1),
  stime: momentOrNone,
  reminderStartTime: z.union([z.literal(''), minutes]).nullish(),
  joinPersonList: z.array(z.object({ id })).max(5000).nullish(),
  status: z.coerce.number().optional(),
  /** The texts before the user's changes. */
  before: texts.default({}),
})
export type MeetingForm = z.output<typeof meetingForm>

/**
 * `status` 1: the meeting is in progress, and this phone doesn't record it. 3: this phone records, and sends the next
 * update in `every` seconds.
 */
export const statusForm = z.object({
  meetingId: id,
  status: oneOf(1, 3),
  every: z.number().positive().max(600).optional(),
})
export type StatusForm = z.output<typeof statusForm>

export const meetingsQuery = listQuery({
  status: z
    .string()
    .transform(codes => codes.split(',').map(Number))
    .optional(),
  meetingType: z.coerce.number().optional(),
  meetingName: z.string().optional(),
})
export type MeetingsQuery = z.output<typeof meetingsQuery>

export const uploadForm = z.object({ meetingId: id })

export const minutesForm = z.object({
  contentText: z
    .string()
    .max(maxMeetingTextLength)
    .overwrite(withoutPlaceholders)
    .min(1, '录音还没有转成文字，暂时无法整理'),
})
