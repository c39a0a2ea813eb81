import type { CrmVisit } from '@/api/records/crm'
import { BusinessTripRecord, LeaveInfo } from '@/components/approvals/rules/records'
import { required } from '@/components/fields/rules'
import type { TripType } from './tripApproval'

/** Status of the approval that a visit requires, also for colleagues who join. */
export const approvalChips: Record<number, { label: string; color?: string }> = {
  1: { label: '待审批', color: 'var(--warning)' },
  2: { label: '已通过', color: 'var(--success)' },
  3: { label: '已驳回', color: 'var(--danger)' },
  4: { label: '已撤回' },
}

interface Place {
  address: string
  latitude: number | ''
  longitude: number | ''
}
const noPlace: Place = { address: '', latitude: '', longitude: '' }

/** Returns the address and position of a customer, if known. */
export const toPlace = (customer?: Place): Place =>
  customer?.latitude && customer.longitude
    ? { address: customer.address, latitude: customer.latitude, longitude: customer.longitude }
    : { ...noPlace }

export const blankVisit = (customerId = '') => ({
  customerId,
  customerContactId: '',
  startTime: '',
  endTime: '',
  peerPeopleIds: [] as string[],
  purpose: '',
  addressType: 1 as TripType,
  ...noPlace,
  result: '',
})

export const blankTrip = () => ({
  /** Forms for an outing (1) and a business trip (2), both kept when the user switches. */
  records: { 1: new LeaveInfo(), 2: new BusinessTripRecord() },
  /** Changed time limits in minutes, by the id of the approval's step. */
  limits: {} as Record<string, number>,
})

export const addressTypes = [
  { label: '同城', value: 1 },
  { label: '异地', value: 2 },
] satisfies { label: string; value: TripType }[]

export const rules = {
  customerContactId: [required('请选择客户联系人')],
  purpose: [required('请输入拜访目的')],
  address: [required('请选择拜访地址')],
}

/** Names of the colleagues who were invited to join the visit. */
export const peerNames = ({
  visitingRecordPeerPeopleVoList,
}: Pick<CrmVisit, 'visitingRecordPeerPeopleVoList'>) =>
  visitingRecordPeerPeopleVoList.map(({ peerPeopleName }) => peerPeopleName).join() || '-'
