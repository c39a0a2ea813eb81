import type { PlanSums, ProjectPlan } from '../../src/api/records/projects'
import { roles } from '../../src/features/projects/rules'
import { readJson } from '../http/responses'
import { currentAuditorIds, stateOf, type Audit } from '../audit'
import { dictionaries } from '../dictionaries/dictionaries'
import type { Stored } from '../storage/records'
import type { Bill, StepForm } from './requests'

/** What a project is to bring in, if that is what it is about. */
export type Goal = Pick<
  ProjectPlan,
  'basicGoalType' | 'basicGoal' | 'guaranteedTarget' | 'sprintTarget' | 'goalStatement' | 'goalUnit'
>

export interface Project extends Goal, Pick<ProjectPlan, 'qualityScore' | 'speedScore' | 'score'> {
  title: string
  /** One of the dictionary "plan_type". */
  targetType: string
  /** 0: the plan is HTML, else the JSON text of a sheet. */
  ctype: number
  detailedPlan: string
  startTime: string
  endTime: string
  fileUrl: string
  /** The `userId` of those in charge. */
  managers: string[]
  audit: Audit
  status: number
  /** When it was completed or cancelled, in milliseconds: its clock stands still since. */
  stoppedAt?: number
}

/** One person's part of a project, with the sums of what was reported on it. */
export interface Step extends Omit<StepForm, 'key'>, PlanSums {
  projectId: string
  schedule: number
  /** Of the project: lists of steps go by them. */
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

/** The sheets of a plan that is no text. */
export const sheetsOf = ({ ctype, detailedPlan }: Pick<Project, 'ctype' | 'detailedPlan'>) =>
  ctype ? ((readJson(detailedPlan) ?? []) as Sheet[]) : []

const types = dictionaries.get('plan_type')!
export const projectTypeName = (type: string) =>
  types.find(({ dictValue }) => dictValue === type)?.dictLabel ?? ''

/** What the reviews come to: nobody publishes a project by hand. */
export const statusAfter = (audit: Audit) =>
  ({ none: 4, passed: 4, rejected: 3, waiting: 1, underway: 1 })[stateOf(audit)]

/** While they decide, only the one whose turn it is. */
export const reviewersOf = (audit: Audit) =>
  statusAfter(audit) === 1 ? currentAuditorIds(audit) : audit.entries.map(({ auditor }) => auditor)

/** The user's roles, as the buttons of the phone go by them. */
export function userType({ managers, audit, createId }: Stored<Project>, userId: string) {
  const isIn = {
    [roles.manager]: managers.includes(userId),
    [roles.reviewer]: reviewersOf(audit).includes(userId),
    [roles.copy]: audit.copies.includes(userId),
    [roles.creator]: createId === userId,
  }
  return Object.entries(isIn)
    .filter(([, isTheirs]) => isTheirs)
    .map(([role]) => role)
    .join()
}
