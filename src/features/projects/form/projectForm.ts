import type { AttachmentItem } from '@/api/records/common'
import type { ProjectPlan, ProjectSubPlan } from '@/api/records/projects'
import { getDate } from '@/app/formatting/dates'
import { attachmentsOf } from '@/components/files/attachments'
import { randomId } from '@/platform/randomId'

/** Amounts are texts while the user types. */
export const blankStep = () => ({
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

/** By default, authors manage and review their own projects. */
export const blankProject = (userId: string) => ({
  title: '',
  targetType: '',
  /** 0: the plan is HTML. Otherwise it is a spreadsheet, which can't be edited here. */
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

const toDays = ({ startTime, endTime }: Pick<ProjectPlan, 'startTime' | 'endTime'>) => ({
  startTime: getDate(startTime),
  endTime: getDate(endTime),
})

const stepToForm = (step: ProjectSubPlan, isMember: (userId: string) => boolean): StepForm => ({
  key: step.targetPlanDetailId,
  assignStaff: isMember(step.assignStaff) ? step.assignStaff : '',
  fileUrl: attachmentsOf(step.fileUrl),
  detailedPlan: step.detailedPlan,
  // Empty instead of 0: if the user typed 25 before the 0, the amount would be 250.
  advanceSpending: String(step.advanceSpending || ''),
  advanceIncome: String(step.advanceIncome || ''),
  unit: step.unit,
  ...toDays(step),
  frequency: String(step.frequency),
  weights: String(step.weights),
  performanceTargets: step.performanceTargets,
})

/** Leaves out people who have left the company, so that the user selects others. */
export function projectToForm(project: ProjectPlan, isMember: (userId: string) => boolean): ProjectForm {
  const inRole = (role: number) =>
    project.targetPlanUserInfoVos
      .filter(({ userType, userId }) => userType === role && isMember(userId))
      .map(({ userId }) => userId)
  return {
    title: project.title,
    targetType: project.targetType,
    ctype: project.ctype,
    detailedPlan: project.detailedPlan,
    ...toDays(project),
    fileUrl: project.fileUrl,
    generalManager: inRole(1),
    approver: inRole(2),
    CCRecipient: inRole(3),
    planDetails: project.targetPlanDetailInfoVos.map(step => stepToForm(step, isMember)),
  }
}

/** Includes the whole first and last day. */
const toWholeDays = ({ startTime, endTime }: { startTime: string; endTime: string }) => ({
  startTime: `${startTime} 00:00:00`,
  endTime: `${endTime} 23:59:59`,
})

export function formToProject({ generalManager, approver, CCRecipient, planDetails, ...form }: ProjectForm) {
  return {
    ...form,
    ...toWholeDays(form),
    planUsers: [generalManager, approver, CCRecipient].flatMap((people, index) =>
      people.map(userId => ({ userType: index + 1, userId })),
    ),
    planDetails: planDetails.map(step => ({
      ...step,
      ...toWholeDays(step),
      fileUrl: JSON.stringify(step.fileUrl),
    })),
  }
}
