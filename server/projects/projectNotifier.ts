import { auditorIdsToNotify, type Audit } from '../audit'
import type { Chat } from '../chat/chat'
import type { People } from '../people'
import type { Stored } from '../storage/records'
import { projectTypeName, type Project } from './project'

export class ProjectNotifier {
  constructor(private readonly services: { people: People; chat: Pick<Chat, 'notify' | 'write'> }) {}

  /** Notifies the next reviewers and, when the project is published, its members. */
  notifyOfReview(project: Stored<Project>, members: string[], former?: Audit) {
    const { audit, status, createId } = project
    this.notify(project, auditorIdsToNotify(audit, former), 0)
    if (status !== 4) return
    if (audit.entries.length) this.notify(project, [createId], 1)
    this.notify(
      project,
      members.filter(person => person !== createId),
      2,
    )
  }

  notify(
    { id, title, targetType, createId, startTime, endTime }: Stored<Project>,
    userIds: string[],
    type: number,
  ) {
    if (!userIds.length) return
    const { people, chat } = this.services
    const createByName = people.nameOf(createId)
    const tabName = projectTypeName(targetType)
    const data = { targetPlanId: id, title, tabName, createByName, startTime, endTime, type }
    chat.notify({ to: userIds, description: 'planTips', data })
  }

  notifyOfEnd({ title }: Project, userIds: string[], text: string) {
    this.services.chat.write(userIds, `项目“${title}”${text}`)
  }

  notifyCreator({ createId, title }: Stored<Project>, text: string) {
    this.services.chat.write(createId, `您发起的项目“${title}”${text}`)
  }
}
