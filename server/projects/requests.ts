import { z } from 'zod'
import { roundToCents } from '../../src/app/formatting/money'
import { listQuery } from '../http/responses'
import {
  files,
  requiredText,
  id,
  idOrNone,
  moment,
  oneOf,
  numberFilter,
  text,
  maxTextLength,
} from '../http/fields'

const number = z.coerce.number().min(0).max(1e12).default(0)
const amount = z.coerce.number().min(-1e12).max(1e12).default(0).transform(roundToCents)
const period = { startTime: moment, endTime: moment }

const step = z.object({
  ...period,
  /** Id of the step. Phones choose one for each new step. */
  key: idOrNone,
  assignStaff: id,
  detailedPlan: requiredText(5000),
  fileUrl: files,
  advanceSpending: amount,
  advanceIncome: amount,
  /** 1 day, 2 week, 3 month, 4 quarter, 5 year. */
  unit: z.union([z.literal('').nullable(), oneOf(1, 2, 3, 4, 5)]).transform(value => value ?? ''),
  frequency: number,
  weights: number,
  /** The amount of money to reach, for projects with a financial goal. */
  performanceTargets: amount,
})
export type StepForm = z.output<typeof step>

export const projectForm = z.object({
  ...period,
  title: requiredText(200),
  targetType: idOrNone,
  /** HTML. */
  detailedPlan: requiredText(maxTextLength),
  fileUrl: files,
  planUsers: z.array(z.object({ userType: oneOf(1, 2, 3), userId: id })).max(20_000),
  planDetails: z.array(step).max(100),
})
export type ProjectForm = z.output<typeof projectForm>

export const changedProjectForm = projectForm.extend({ targetPlanId: id })

export const statusForm = z.object({
  targetPlanId: id,
  /** 2 passes, 3 rejects, 5 cancels. */
  status: oneOf(2, 3, 5),
  describe: requiredText(500),
  round: z.coerce.number().default(0),
})
export type StatusForm = z.output<typeof statusForm>

const bill = z.object({
  income: amount,
  expenditure: amount,
  workingHours: amount,
  peopleNumber: amount,
  incomeDescribe: text(1000),
  expenditureDescribe: text(1000),
  employmentDescribe: text(1000),
  post: text(100),
  materials: text(1000),
})
export type Bill = z.output<typeof bill>

export const reportForm = z.object({
  targetPlanDetailId: id,
  /** Undefined if the progress stays the same. */
  schedule: z.coerce.number().int().min(0).max(100).optional(),
  detail: text(5000),
  fileUrl: files,
  planDetailBill: z.array(bill).max(100).default([]),
})
export type ReportForm = z.output<typeof reportForm>

export const projectsQuery = listQuery({
  title: z.string().optional(),
  status: z.coerce.number().optional(),
  targetType: id.optional(),
  /** A manager, or a department with managers. */
  userId: id.optional(),
  /** 1 all, 2 in charge, 3 created, 4 as reviewer. */
  operation: oneOf(1, 2, 3, 4).default(1),
})
export type ProjectsQuery = z.output<typeof projectsQuery>

export const stepsQuery = listQuery({
  title: z.string().optional(),
  targetType: id.optional(),
  /** 1 not started, 2 in progress, 3 done. */
  detailStatus: numberFilter,
})
export type StepsQuery = z.output<typeof stepsQuery>
