import { projectTypeName, type Project } from '../projects/project'
import type { SampleNotices } from '../modules/sample-notices'

export const notices: SampleNotices = ({ receiver, sender }, recordOf) => {
  const found = recordOf<Project>('project', ({ managers }) => managers.includes(receiver.userId))
  const { title, startTime, endTime } = found ?? {
    title: '2.2 版本上线',
    startTime: '2025-03-01 00:00:00',
    endTime: '2025-03-31 23:59:59',
  }
  const project = {
    targetPlanId: found?.id ?? 'missing',
    title,
    tabName: projectTypeName(found?.targetType ?? '3'),
    createByName: sender.nickName,
    startTime,
    endTime,
  }
  return {
    plan: [project],
    planTips: [0, 1, 2, 3, 4].map(type => ({ ...project, type })),
  }
}
