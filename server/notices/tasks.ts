import type { SampleNotices } from '../modules/sample-notices'
import type { Stored } from '../storage/records'
import type { Todo } from '../todos/todo'
import { canReadWorkOrder, type Occurrence } from '../work-orders/occurrences'

export const notices: SampleNotices = ({ receiver, sender }, recordOf) => {
  const order = recordOf<Stored<Occurrence>>('work-order-occurrence', occurrence =>
    canReadWorkOrder(occurrence, receiver.userId),
  )
  const job = recordOf<Pick<Todo, 'jobs'>>('task', ({ jobs }) =>
    jobs.some(({ reciever }) => reciever === receiver.userId),
  )?.jobs.find(({ reciever }) => reciever === receiver.userId)
  const workOrderDetailId = order?.id ?? 'missing'
  const statistic = { createNum: 12, actualCreateNum: 9, doneNum: 10, actualDoneNum: 7 }
  const createTime = '2025-03-07 09:05:00'
  const task = {
    id: job?.id ?? 'missing',
    sender: sender.nickName,
    receiver: receiver.nickName,
    time: '2025-03-07 18:00',
  }
  return {
    workOrder: [1, 2, 3, 4, 5].map(sendType => ({ workOrderDetailId, sendType, title: order?.title })),
    workOrder_remind: [{ workOrderDetailId, detailVo: order, reminderType: 1 }],
    work_order_sys_remind: [
      { msgType: 1, type: 2, ...statistic, createTime },
      { msgType: 1, type: 3, ...statistic, createTime },
      { msgType: 2, type: 2, createTime },
    ],
    agencyJob_remind: [
      { ...task, hint: '工单待复核', type: 1, desc: '--', info: '内容：整理演示数据' },
      { ...task, hint: '请尽快处理工单', type: 2, desc: '今天下班前要用', info: '内容：整理演示数据' },
      { ...task, hint: '工单已逾期', newsType: 1, content: '整理演示数据' },
    ],
    target_remind: [
      { ...task, hint: '目标将到期', newsType: 2, content: '三月新客户 20 家', info: '请更新进度' },
    ],
  }
}
