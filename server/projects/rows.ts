import type {
  PlanBill,
  ProjectListRow,
  ProjectPlan,
  ProjectSubPlan,
  SubPlanProgress,
  WaitForMeRow,
} from '../../src/api/records/projects'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { sumOfMoney } from '../../src/app/formatting/money'
import { sumBills, roles, weightedProgress, stepStatus, toPlanTimes } from '../../src/features/projects/rules'
import { currentAuditorIds } from '../audit'
import type { People } from '../people'
import type { Stored } from '../storage/records'
import { projectTypeName, userRoles, type Project, type StepReport, type Step } from './project'

/** Converts projects, steps and reports for phones. */
export class ProjectRows {
  constructor(private readonly services: { people: People; now: () => number }) {}

  private timeFor = ({ stoppedAt }: Project) => stoppedAt ?? this.services.now()

  toListRow(project: Stored<Project>, me: string, userOf: People['user']): ProjectListRow {
    const { id, title, status, targetType, startTime, endTime, managers, audit, createId } = project
    const rejecter = audit.entries.find(({ decision }) => decision === 'rejected')?.auditor
    const manager = userOf(managers[0])
    const auditor = userOf(currentAuditorIds(audit)[0] ?? rejecter ?? audit.entries.at(-1)?.auditor ?? '')
    const creator = userOf(createId)
    return {
      id,
      targetPlanId: id,
      title,
      status,
      tabName: projectTypeName(targetType),
      startTime,
      endTime,
      ...toPlanTimes(project, this.timeFor(project)),
      principalCode: manager?.userCode ?? '',
      principalName: manager?.nickName ?? '',
      auditorCode: auditor?.userCode ?? '',
      auditorName: auditor?.nickName ?? '',
      createCode: creator?.userCode ?? '',
      createName: creator?.nickName ?? '',
      createBy: createId,
      userType: userRoles(project, me),
      round: audit.round,
    }
  }

  toPlan(project: Stored<Project>, steps: Stored<Step>[]): ProjectPlan {
    const { createId, createdAt, managers, audit, ...fields } = project
    const now = this.timeFor(project)
    const inRole = {
      [roles.manager]: managers,
      [roles.reviewer]: audit.entries.map(({ auditor }) => auditor),
      [roles.copy]: audit.copies,
    }
    const involved = [
      createId,
      ...Object.values(inRole).flat(),
      ...steps.map(({ assignStaff }) => assignStaff),
    ]
    const users = this.services.people.usersById(involved)
    const sums = sumBills(steps)
    const creator = users.get(createId)
    return {
      ...fields,
      targetPlanId: project.id,
      tabName: projectTypeName(project.targetType),
      ...toPlanTimes(project, now),
      schedule: weightedProgress(steps),
      ...sums,
      surplus: sumOfMoney([sums.income, -sums.expenditure]),
      targetPerformance: sums.income,
      createByName: creator?.nickName ?? '',
      createTime: formatDate(createdAt),
      userCode: creator?.userCode ?? '',
      userAvatar: creator?.avatar ?? '',
      targetPlanDetailInfoVos: steps.map(step => this.toStep(step, project, now, users)),
      targetPlanUserInfoVos: Object.entries(inRole).flatMap(([role, people]) =>
        people.map(userId => {
          const { userCode = '', nickName: userName = '', avatar = '' } = users.get(userId) ?? {}
          return { userType: Number(role) as 1 | 2 | 3, userId, userCode, userName, avatar }
        }),
      ),
    }
  }

  private toStep(
    step: Stored<Step>,
    { goalUnit }: Project,
    now: number,
    users: Map<string, SessionUser>,
  ): ProjectSubPlan {
    return {
      targetPlanDetailId: step.id,
      assignStaff: step.assignStaff,
      assignStaffName: users.get(step.assignStaff)?.nickName ?? '',
      fileUrl: step.fileUrl,
      detailedPlan: step.detailedPlan,
      advanceSpending: step.advanceSpending,
      advanceIncome: step.advanceIncome,
      unit: step.unit,
      startTime: step.startTime,
      endTime: step.endTime,
      frequency: step.frequency,
      weights: step.weights,
      schedule: step.schedule,
      status: stepStatus(step.schedule),
      ...toPlanTimes(step, now),
      income: step.income,
      expenditure: step.expenditure,
      workingHours: step.workingHours,
      peopleNumber: step.peopleNumber,
      basicGoalType: step.performanceTargets ? 2 : 1,
      performanceTargets: step.performanceTargets,
      targetPerformance: step.income,
      goalUnit,
    }
  }

  toOwnStep(step: Stored<Step>, project: Project, me: SessionUser): WaitForMeRow {
    const times = toPlanTimes(step, this.timeFor(project))
    return {
      id: step.id,
      targetPlanId: step.projectId,
      targetPlanDetailId: step.id,
      title: step.title,
      status: project.status,
      basicGoalType: project.basicGoalType,
      tabName: projectTypeName(step.targetType),
      detailedPlan: step.detailedPlan,
      detailStartTime: step.startTime,
      detailEndTime: step.endTime,
      ...times,
      proTime: times.timePercent,
      weights: step.weights,
      schedule: step.schedule,
      assignStaffCode: me.userCode,
      assignStaffName: me.nickName,
    }
  }

  toReport(
    { id, createId, createdAt, schedule, detail, fileUrl, bills }: Stored<StepReport>,
    userOf: People['user'],
  ): SubPlanProgress {
    return {
      createTime: formatDate(createdAt),
      createName: userOf(createId)?.nickName ?? '',
      schedule,
      status: stepStatus(schedule),
      detail,
      fileUrl,
      detailBillHis: bills.map((bill, index): PlanBill => ({
        ...bill,
        planDetailBillHisId: `${id}-${index + 1}`,
      })),
    }
  }
}
