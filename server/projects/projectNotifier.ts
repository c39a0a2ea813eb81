import { auditorIdsToNotify, type Audit } from '../audit'
import type { Chat } from '../chat/chat'
import type { People } from '../people'
import type { Stored } from '../storage/records'
import { projectTypeName, type Project } from './project'

/** Tells the people of a project how it stands. */
export class ProjectNotifier {
  constructor(private readonly services: { people: People; chat: Pick<Chat, 'notify' | 'write'> }) {}

  /** Tells whose turn it is, and all when the project is published. */
  announce(project: Stored<Project>, members: string[], former?: Audit) {
    const { audit, status, createId } = project
    this.tell(project, auditorIdsToNotify(audit, former), 0)
    if (status !== 4) return
    if (audit.entries.length) this.tell(project, [createId], 1)
    this.tell(
      project,
      members.filter(person => person !== createId),
      2,
    )
  }

  tell(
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

  tellOfEnd({ title }: Project, userIds: string[], what: string) {
    this.services.chat.write(userIds, `项目“${title}”${what}`)
  }

  tellCreator({ createId, title }: Stored<Project>, what: string) {
    this.services.chat.write(createId, `您发起的项目“${title}”${what}`)
  }
}
