import type { AttachmentItem } from '@/api/records/common'
import type { ProjectPlan, ProjectSubPlan } from '@/api/records/projects'
import { getDate } from '@/app/formatting/dates'
import { attachmentsOf } from '@/components/files/attachments'
import { randomId } from '@/platform/randomId'

/** A step of the project. Amounts are texts while they are typed. */
export const blankStep = () => ({
  /** Tells the steps of the form apart. */
  key: randomId(),
  assignStaff: '',
  fileUrl: [] as AttachmentItem[],
  detailedPlan: '',
  advanceSpending: '',
  advanceIncome: '',
  unit: '' as number | '',
  startTime: '',
  endTime: '',
  frequency: '1',
  weights: '100',
  performanceTargets: 0,
})
export type StepForm = ReturnType<typeof blankStep>

/** A new project. Whoever writes it is in charge and reviews it until they choose others. */
export const blankProject = (userId: string) => ({
  title: '',
  targetType: '',
  /** 0: the plan is HTML, else a sheet, which the form shows only. */
  ctype: 0,
  detailedPlan: '',
  startTime: '',
  endTime: '',
  fileUrl: '',
  generalManager: [userId],
  approver: [userId],
  CCRecipient: [] as string[],
  planDetails: [blankStep()],
})
export type ProjectForm = ReturnType<typeof blankProject>

const daysOf = ({ startTime, endTime }: Pick<ProjectPlan, 'startTime' | 'endTime'>) => ({
  startTime: getDate(startTime),
  endTime: getDate(endTime),
})

const stepToForm = (step: ProjectSubPlan, isHere: (userId: string) => boolean): StepForm => ({
  key: step.targetPlanDetailId,
  assignStaff: isHere(step.assignStaff) ? step.assignStaff : '',
  fileUrl: attachmentsOf(step.fileUrl),
  detailedPlan: step.detailedPlan,
  // Typed before a 0, 25 would become 250.
  advanceSpending: String(step.advanceSpending || ''),
  advanceIncome: String(step.advanceIncome || ''),
  unit: step.unit,
  ...daysOf(step),
  frequency: String(step.frequency),
  weights: String(step.weights),
  performanceTargets: step.performanceTargets,
})

/** A project to change. Who has left since has to be chosen anew. */
export function projectToForm(project: ProjectPlan, isHere: (userId: string) => boolean): ProjectForm {
  const inRole = (role: number) =>
    project.targetPlanUserInfoVos
      .filter(({ userType, userId }) => userType === role && isHere(userId))
      .map(({ userId }) => userId)
  return {
    title: project.title,
    targetType: project.targetType,
    ctype: project.ctype,
    detailedPlan: project.detailedPlan,
    ...daysOf(project),
    fileUrl: project.fileUrl,
    generalManager: inRole(1),
    approver: inRole(2),
    CCRecipient: inRole(3),
    planDetails: project.targetPlanDetailInfoVos.map(step => stepToForm(step, isHere)),
  }
}

/** From the first second of the first day to the last one of the last. */
const wholeDays = ({ startTime, endTime }: { startTime: string; endTime: string }) => ({
  startTime: `${startTime} 00:00:00`,
  endTime: `${endTime} 23:59:59`,
})

export function formToProject({ generalManager, approver, CCRecipient, planDetails, ...form }: ProjectForm) {
  return {
    ...form,
    ...wholeDays(form),
    planUsers: [generalManager, approver, CCRecipient].flatMap((people, index) =>
      people.map(userId => ({ userType: index + 1, userId })),
    ),
    planDetails: planDetails.map(step => ({
      ...step,
      ...wholeDays(step),
      fileUrl: JSON.stringify(step.fileUrl),
    })),
  }
}
