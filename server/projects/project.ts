import type { PlanSums, ProjectPlan } from '../../src/api/records/projects'
import { roles } from '../../src/features/projects/rules'
import { readJson } from '../http/responses'
import { currentAuditorIds, stateOf, type Audit } from '../audit'
import { dictionaries } from '../dictionaries/dictionaries'
import type { Stored } from '../storage/records'
import type { Bill, StepForm } from './requests'

/** The financial goal, if there is one. */
export type Goal = Pick<
  ProjectPlan,
  'basicGoalType' | 'basicGoal' | 'guaranteedTarget' | 'sprintTarget' | 'goalStatement' | 'goalUnit'
>

export interface Project extends Goal, Pick<ProjectPlan, 'qualityScore' | 'speedScore' | 'score'> {
  title: string
  /** A value of the dictionary "plan_type". */
  targetType: string
  /** 0: the plan is HTML, else the JSON of a spreadsheet. */
  ctype: number
  detailedPlan: string
  startTime: string
  endTime: string
  fileUrl: string
  /** The `userId`s of the people in charge. */
  managers: string[]
  audit: Audit
  status: number
  /** When the project was completed or cancelled, in ms. Its elapsed time is counted until then. */
  stoppedAt?: number
}

/** One person's part of a project, with the totals of its reports. */
export interface Step extends Omit<StepForm, 'key'>, PlanSums {
  projectId: string
  schedule: number
  /** Copied from the project, since lists of steps filter by these fields. */
  title: string
  targetType: string
  projectStatus: number
}

export interface StepReport {
  stepId: string
  projectId: string
  schedule: number
  detail: string
  fileUrl: string
  bills: Bill[]
}

interface Sheet {
  name: string
  rows: string[][]
}

export const sheetsOf = ({ ctype, detailedPlan }: Pick<Project, 'ctype' | 'detailedPlan'>) =>
  ctype ? ((readJson(detailedPlan) ?? []) as Sheet[]) : []

const types = dictionaries.get('plan_type')!
export const projectTypeName = (type: string) =>
  types.find(({ dictValue }) => dictValue === type)?.dictLabel ?? ''

/** Projects without reviewers are published at once, others when all reviewers have passed them. */
export const toProjectStatus = (audit: Audit) =>
  ({ none: 4, passed: 4, rejected: 3, waiting: 1, underway: 1 })[stateOf(audit)]

/** Returns the reviewer whose turn it is or, after the review, all reviewers. */
export const reviewerIdsOf = (audit: Audit) =>
  toProjectStatus(audit) === 1 ? currentAuditorIds(audit) : audit.entries.map(({ auditor }) => auditor)

/** Returns the user's roles, which decide which buttons the phone shows. */
export function userRoles({ managers, audit, createId }: Stored<Project>, userId: string) {
  const isIn = {
    [roles.manager]: managers.includes(userId),
    [roles.reviewer]: reviewerIdsOf(audit).includes(userId),
    [roles.copy]: audit.copies.includes(userId),
    [roles.creator]: createId === userId,
  }
  return Object.entries(isIn)
    .filter(([, hasRole]) => hasRole)
    .map(([role]) => role)
    .join()
}
