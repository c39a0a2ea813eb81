import type { CrmVisit } from '@/api/records/crm'
import { BusinessTripRecord, LeaveInfo } from '@/components/approvals/rules/records'
import { required } from '@/components/fields/rules'
import type { Way } from './way'

/** Where the approval behind a visit stands, or that of somebody who comes along. */
export const reviewStatus: Record<number, { label: string; color?: string }> = {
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
const nowhere: Place = { address: '', latitude: '', longitude: '' }

/** Where a customer is, if it has a place on the map. */
export const placeOf = (customer?: Place): Place =>
  customer?.latitude && customer.longitude
    ? { address: customer.address, latitude: customer.latitude, longitude: customer.longitude }
    : { ...nowhere }

/** The visit form as it opens. */
export const blankVisit = (customerId = '') => ({
  customerId,
  customerContactId: '',
  startTime: '',
  endTime: '',
  peerPeopleIds: [] as string[],
  purpose: '',
  addressType: 1 as Way,
  ...nowhere,
  result: '',
})

/** What the approval of a new visit holds. */
export const blankWay = () => ({
  /** Both stay while the user goes from one type to the other. */
  records: { 1: new LeaveInfo(), 2: new BusinessTripRecord() },
  /** Minutes for the steps whose limit was changed, by their ids. */
  limits: {} as Record<string, number>,
})

export const addressTypes = [
  { label: '同城', value: 1 },
  { label: '异地', value: 2 },
] satisfies { label: string; value: Way }[]

export const rules = {
  customerContactId: [required('请选择客户联系人')],
  purpose: [required('请输入拜访目的')],
  address: [required('请选择拜访地址')],
}

/** Who comes along, or is invited to. */
export const peerNames = ({
  visitingRecordPeerPeopleVoList,
}: Pick<CrmVisit, 'visitingRecordPeerPeopleVoList'>) =>
  visitingRecordPeerPeopleVoList.map(({ peerPeopleName }) => peerPeopleName).join() || '-'
