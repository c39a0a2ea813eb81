import type { OrganizationNode } from '@/api/records/people'
import { useOrganizationStore, type ActiveUserConf } from '@/stores/organization'
import { openForAnswer } from '@/app/pageStack'

/**
 * Lets the user pick colleagues. Yields who is chosen, without those who were given as ids; nothing when the
 * user goes back.
 */
export function selectUserConfirm(start: ActiveUserConf = { list: [] }) {
  useOrganizationStore().SET_ACTIVEUSERCONF(start)
  return openForAnswer<OrganizationNode[]>('/common_packages/Organization-user/index')
}
