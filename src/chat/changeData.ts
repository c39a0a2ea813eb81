import type { ChatMessage } from './client/types'
import { askClient } from './currentClient'
import { retryWhenConnected } from './sending'

/**
 * Changes single fields in the `data` of a sent card, and nothing else in it: the order of the fields stays,
 * and so does what somebody else changes at the same time. Everyone sees the change at once, or as soon as
 * there is a line. A refusal rejects.
 */
export const changeData = (message: Pick<ChatMessage, 'ID'>, fields: Record<string, unknown>) =>
  retryWhenConnected(() => askClient(client => client.changeData(message, fields)))
