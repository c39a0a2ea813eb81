import type { ChatMessage } from './types'

/** In seconds. */
const day = 86_400

/**
 * Whether someone may take a message back: its sender and the group's owner may, for a day. `grace` is the time (in
 * seconds) for which the recall may have waited for a line.
 */
export function recallPermission(
  { from, time }: Pick<ChatMessage, 'from' | 'time'>,
  { user, ownerID, now, grace = 0 }: { user?: string; ownerID?: string; now: number; grace?: number },
): 'may' | 'stranger' | 'late' {
  if (from !== user && ownerID !== user) return 'stranger'
  return Math.floor(now / 1000) - time > day + grace ? 'late' : 'may'
}
