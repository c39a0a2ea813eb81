import type { CrmAuditStatus } from '@/api/records/crm'
import { looselyEqual } from '@/app/values'

/**
 * Whether someone works on a customer, with its contacts, follow-ups and the other tabs: who follows it, once it is
 * passed or needs no audit.
 */
export const isStaffOf = (
  { followUpPersonId, status }: { followUpPersonId?: string; status: CrmAuditStatus },
  userId: string,
) => !!followUpPersonId && looselyEqual(followUpPersonId, userId) && (status === 0 || status === 3)
