import type { ChatMessage } from './client/types'
import { askClient } from './current'

/**
 * Changes single fields in the `data` of a sent card, and nothing else in it: the order of the fields stays,
 * and so does what somebody else changes at the same time. Everyone sees the change at once. A refusal rejects.
 */
export const changeData = async (message: Pick<ChatMessage, 'ID'>, fields: Record<string, unknown>) =>
  (await askClient(client => client.changeData(message, fields))).data.message
