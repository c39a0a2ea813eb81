import type { ChatMessage, GroupMember } from './client/types'

/** A member's name in a group or, without one, their own name. */
export const nameInGroup = ({ nameCard, nick }: Pick<GroupMember, 'nameCard' | 'nick'>) => nameCard || nick

export const senderName = (message: ChatMessage) => nameInGroup(message) || message.from
