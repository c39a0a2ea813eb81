import type { ChatMessage } from './client/types'
import { askClient } from './currentClient'
import { retryWhenConnected } from './sending'

/**
 * Changes single fields in the `data` of a sent card. The others stay, even if somebody else changes them at the same
 * time. Takes effect for everyone at once, or when the phone is online again. Rejects if the service refuses it.
 */
export const changeData = (message: Pick<ChatMessage, 'ID'>, fields: Record<string, unknown>) =>
  retryWhenConnected(() => askClient(client => client.changeData(message, fields)))
