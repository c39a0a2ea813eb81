import type { ChatMessage } from './types'

/** In seconds. */
const day = 86_400

/**
 * Whether a user may recall a message: its sender and the group's owner may, within 24 hours. `grace` extends this
 * time, in seconds, for recalls that had to wait for a connection.
 */
export function recallPermission(
  { from, time }: Pick<ChatMessage, 'from' | 'time'>,
  { user, ownerID, now, grace = 0 }: { user?: string; ownerID?: string; now: number; grace?: number },
): 'may' | 'stranger' | 'late' {
  if (from !== user && ownerID !== user) return 'stranger'
  return Math.floor(now / 1000) - time > day + grace ? 'late' : 'may'
}
