// @vitest-environment jsdom
import { expect, it } from 'vitest'
import type { WorkflowDetails } from '@/api/records/approvals'
import { peerApproval } from './invitation'

it('copies the business trip of the inviter', () => {
  const way = { stime: '2025-03-12 09:00:00', etime: '2025-03-13 18:00:00', reason: '签约', remark: '' }
  const trip = { ...way, departureLocation: '上海', destinationLocation: '杭州', transportationMethod: 2 }
  const mod = { workflowTemplateId: 't', workflowTemplate: { workflowSubtype: 2 } }
  const details = { mod, upLimitTime: [60], AdBusinessTripRecord: trip } as unknown as WorkflowDetails
  expect(peerApproval(details, '2')).toMatchObject({
    workflowTemplateId: 't',
    workflowType: 4,
    workflowSubtype: 2,
    extendTitle: '出差申请',
    businessTripRecordEditBo: trip,
  })
})
