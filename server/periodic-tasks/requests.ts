import { z } from 'zod'
import { listQuery } from '../http/responses'
import { files, requiredText, id, idOrNone, oneOf, text } from '../http/fields'

const entry = z.object({ companyId: idOrNone, deptId: idOrNone, userId: idOrNone })
const entries = z
  .array(entry)
  .max(5000)
  .nullish()
  .transform(list => list ?? [])

export const taskForm = z.object({
  title: text(200),
  content: requiredText(5000),
  timeType: oneOf(1, 2, 3, 4, 5),
  /** Time of a one-time task. Others have it in `timeObj`. */
  cronExpression: text(100),
  timeObj: z
    .object({
      list: z.array(z.number()).max(100),
      time: z.union([z.literal(''), z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/)]),
      month: text(20),
    })
    .nullish()
    .transform(timeObj => timeObj ?? { list: [], time: '', month: '' }),
  remindMethod: z.coerce.string().regex(/^([12](,[12])*)?$/),
  remindedType: oneOf(1, 2, 3),
  remindedCompanies: entries,
  remindedDepts: entries,
  remindedUsers: entries,
  executeMethod: oneOf(1, 2),
  executeNumber: z.union([z.literal(''), z.coerce.number().int().min(1).max(100_000)]).nullish(),
  linkUrl: text(2000),
  linkType: z.coerce.number().default(0),
  /**
   * Whether to add the task to calendars: the `scheduleId` or "0" for yes, "" for no. Undefined if only the status
   * changes.
   */
  isSchedule: z.string().max(64).optional(),
  annex: files,
  status: oneOf(0, 1, 2),
})
export type TaskForm = z.output<typeof taskForm>

export const changedTaskForm = taskForm.extend({ periodicTaskId: id })

export const tasksQuery = listQuery({
  title: z.string().optional(),
  startTime: z.string().optional(),
  endTime: z.string().optional(),
  status: z.coerce.number().optional(),
  createUserId: id.optional(),
})

export const membersQuery = listQuery({ periodicTaskId: id, userName: z.string().optional() })

export type TasksQuery = z.output<typeof tasksQuery>
export type MembersQuery = z.output<typeof membersQuery>
