import type { ChatMessage, GroupMember } from './client/types'

/** What somebody is called in a group: as they are named there, or else by their own name. */
export const nameInGroup = ({ nameCard, nick }: Pick<GroupMember, 'nameCard' | 'nick'>) => nameCard || nick

export const senderName = (message: ChatMessage) => nameInGroup(message) || message.from
