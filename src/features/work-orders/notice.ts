import type { WorkOrderDetail } from '@/api/records/workOrders'
import { TYPES, type CustomMessagePayload } from '@/chat/client/types'

/** The record that the notice is about; `principal` is the person whose part changed. */
type Subject = Partial<Pick<WorkOrderDetail, 'title' | 'workOrderDetailId' | 'initiator'>> & {
  principal?: string
}

/** 1 cancelled, 2 transferred, 3 completed, 4 scored. */
export type SendType = 1 | 2 | 3 | 4

/** Tells someone in the chat what became of a principal's part. Nobody waits for it: the change is saved already. */
export function sendMsg(
  to: string,
  { title, workOrderDetailId, initiator, principal }: Subject = {},
  sendType: SendType = 1,
) {
  const data = JSON.stringify({ title, workOrderDetailId, initiator, principal, sendType })
  send(to, { data, description: 'workOrder', extension: '' }).catch(error =>
    console.warn('工单通知未送达', error),
  )
}

async function send(to: string, payload: CustomMessagePayload) {
  // Loaded here: what only reads the tables of work orders needs no chat.
  const { chatClient } = await import('@/chat/current')
  const { imSendMessage } = await import('@/chat/sending')
  const client = await chatClient()
  await imSendMessage(client.createCustomMessage({ to, conversationType: TYPES.C2C, payload }))
}
