import type { Contract } from '../crm/contracts'
import type { Customer } from '../crm/customers'
import type { Visit } from '../crm/visits'
import type { SampleNotices } from '../modules/sample-notices'

export const notices: SampleNotices = ({ receiver, sender }, recordOf) => {
  const open =
    recordOf<Visit>('visit', ({ peers }) =>
      peers.some(({ peerPeopleId, confirmStatus }) => peerPeopleId === receiver.userId && !confirmStatus),
    ) ?? recordOf<Visit>('visit')
  const customer = recordOf<Customer>('customer', ({ customerName }) => customerName === '启明医疗')
  const customerId = customer?.id ?? 'missing'
  const { title = '启明医疗年度合同', id: contractId } = recordOf<Contract>('contract') ?? {}
  const audit = { remark: encodeURIComponent('启明医疗'), createBy: encodeURIComponent(sender.nickName) }
  const visit = {
    createBy: sender.nickName,
    createId: sender.userId,
    customerName: '启明医疗',
    customerId,
    personnelName: '陆思齐',
    startTime: '2025-03-12 14:00',
    endTime: '2025-03-12 16:00',
    latitude: 39.982467,
    longitude: 116.315434,
    address: '北京市海淀区中关村大街 27 号',
    peerPeopleId: receiver.userId,
    visitingRecordId: open?.id ?? 'missing',
    workflowId: open?.workflowId ?? 'missing',
    confirmStatus: null,
  }
  const sample = { sampleName: '会议平板样机', requirement: '白色外壳', requiredTime: '2025-03-20 18:00:00' }
  const bill = { billName: '三月采购', createBy: sender.nickName, auditName: receiver.nickName }
  return {
    orderAudit: [{ ...audit, recordId: recordOf('order')?.id }, audit],
    quatationAudit: [{ ...audit, remark: '' }],
    customerAudit: [{ ...audit, customerId }],
    contractAudit: [
      { ...audit, remark: '100%棉' },
      ...[1, 2, 3].map(status => ({ title, contractId, status, rejectMsg: '缺少附件' })),
    ],
    customVisit: [
      visit,
      { ...visit, confirmStatus: 1, confirmResult: '一起去' },
      { ...visit, confirmStatus: 2, confirmResult: '当天有会' },
    ],
    customerConfirm: [1, 2, 3, 4].map(type => ({ customerName: '启明医疗', type })),
    customSample: [{ text: '样品已开始制作' }],
    customSampleInfo: [{ ...sample, offer: 1200 }, sample],
    customSampleConfirm: [{ ...sample, offer: 1200 }],
    productInfo: [
      { productName: '会议平板', price: '4999 元', productModel: 'MP-65', inspectionStandards: 'A 级' },
    ],
    bill: [
      { ...bill, type: 'wait' },
      { ...bill, type: 'wait', auditStatus: 2 },
      { ...bill, type: 'wait', auditStatus: 3 },
      { ...bill, type: 'reject', rejectMsg: '金额有误' },
    ],
  }
}
