import { z } from 'zod'
import { listQuery } from '../http/responses'
import { files, requiredText, id, ids, moment, momentOrNone, oneOf, text } from '../http/fields'

const status = oneOf(1, 2, 3, 4, 5, 6)
const contentType = oneOf(1, 2).default(1)
const stars = z.coerce.number().int().min(0).max(5).default(0)

/** The app sends a to-do with the jobs of its receivers. Any of their ids identifies the to-do. */
const jobsOf = z.array(z.object({ jobId: id })).max(5000)
const jobIdFields = z.object({
  jobId: id.nullish(),
  jobIds: z.array(id).max(5000).nullish(),
  agencyJobMergeVos: jobsOf.nullish(),
})
const firstJobId = ({ jobId, jobIds, agencyJobMergeVos }: z.output<typeof jobIdFields>) =>
  agencyJobMergeVos?.[0]?.jobId ?? jobIds?.[0] ?? jobId ?? ''
export const todoIdForm = jobIdFields.transform(firstJobId)

export const newTodoForm = z
  .object({
    ...jobIdFields.shape,
    type: oneOf(1, 2).default(1),
    contentType,
    content: requiredText(5000),
    description: text(20_000),
    sender: id,
    reciever: ids.refine(list => list.length),
    demandStartTime: moment,
    demandEndTime: moment,
    tag: z.coerce.string().max(20).default(''),
    voucher: files,
    document: files,
  })
  .transform(({ jobId, jobIds, agencyJobMergeVos, reciever: recievers, ...task }) => ({
    ...task,
    recievers,
    /** Id of a job of the existing to-do that the receivers join. Empty for a new to-do. */
    joined: agencyJobMergeVos ? firstJobId({ jobId, jobIds, agencyJobMergeVos }) : '',
  }))

export const changedTodoForm = z
  .object({
    ...jobIdFields.shape,
    description: text(20_000),
    document: files,
    contentType,
    demandStartTime: momentOrNone,
    demandEndTime: momentOrNone,
  })
  .transform(({ jobId, jobIds, agencyJobMergeVos, ...changes }) => ({
    name: firstJobId({ jobId, jobIds, agencyJobMergeVos }),
    changes,
  }))

export const jobReportForm = z.object({
  jobId: id,
  status,
  /** The status that the phone showed before the change. */
  oldStatus: status.optional(),
  schedule: z.coerce.number().int().min(0).max(100),
  voucher: files,
})

export const jobStatusForm = z.object({
  jobId: z.array(id).min(1).max(100),
  status: oneOf(4, 6),
  score: stars,
  qualityScore: stars,
  speedScore: stars,
  accomplishExplain: text(5000),
})

export const flashNoteForm = z.object({
  jobId: id,
  content: requiredText(5000),
  /** 1 turns the flash note (a quick note) into a work order. */
  type: z.literal(1).optional(),
  contentType,
  demandStartTime: momentOrNone,
  demandEndTime: momentOrNone,
})

export const reminderForm = z.object({ jobId: id, desc: requiredText(500) })

export const todosQuery = listQuery({
  showType: oneOf(1, 2, 3, 4, 6).default(1),
  status: status.optional(),
  type: oneOf(1, 2).optional(),
  contentType: oneOf(1, 2).optional(),
  content: z.string().optional(),
  chatWithId: ids.optional(),
  chatWithCode: z.string().optional(),
  imGroup: z.string().optional(),
  excludedObjectId: ids.optional(),
})
