import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { addDays, hour, minute, toTimestamp } from '../../src/app/formatting/dateMath'
import { forSamples, type Services } from '../services'
import { meetingsOf } from './meetings'
import { recordingsOf } from './recordings'
import { meetingForm } from './requests'

interface Sample {
  from: string
  with: string[]
  name: string
  /** Days from today and the time, or minutes ago. */
  start: [days: number, time: string] | number
  status: 0 | 1 | 2 | 3
  isMemo?: true
  remark?: string
  attachmentText?: string
  aiAttachmentText?: string
}

const samples: Sample[] = [
  {
    from: 'linxm',
    with: ['chenyn', 'zhaozx', 'sunrx', 'wujj'],
    name: '2.1 版本复盘',
    start: [-1, '15:00'],
    status: 2,
    remark: '<p>复盘模板放在云盘“研发中心”里。</p>',
    attachmentText: `我们先看数据。2.1 版上线两周，崩溃率从千分之三降到了千分之一。
安卓端还有两个机型在后台会断开连接，测试这边已经能稳定复现。
消息重发的问题是弱网下的重试间隔太长，服务端和客户端要一起改。
那就这样定：若溪周三前给出新的重试规则，一诺跟着改客户端。
俊杰把两个机型加进每日的冒烟测试。下次复盘放在 2.2 版上线之后。`,
    aiAttachmentText: `<h2>结论</h2><ul><li>崩溃率由 0.3% 降到 0.1%，达到目标。</li><li>弱网下消息重发过慢，由服务端和客户端一起修改。</li></ul>
<h2>待办</h2><ul><li>孙若溪：周三前给出新的重试规则</li><li>陈一诺：按新规则修改客户端</li><li>吴俊杰：把两个机型加入每日冒烟测试</li></ul>`,
  },
  {
    from: 'mawj',
    with: ['linxm', 'huangyt', 'gaoyh'],
    name: '下季度招聘计划',
    start: [-3, '10:00'],
    status: 2,
    attachmentText:
      '研发中心申请两名测试工程师和一名服务端工程师，市场部暂不增加。预算由远航核对后报总经办。',
  },
  {
    from: 'linxm',
    with: [],
    name: '启明医疗演示要点',
    start: [-2, '17:40'],
    status: 2,
    isMemo: true,
    remark: '<ul><li>先讲离线打卡</li><li>带转接头和备用手机</li></ul>',
  },
  {
    from: 'linxm',
    with: ['chenyn', 'liusy'],
    name: '启明医疗演示彩排',
    start: 20,
    status: 1,
    remark: '<p>每人十分钟，最后统一改稿。</p>',
  },
  { from: 'chenyn', with: ['linxm', 'zhaozx'], name: '客户端周会', start: 10, status: 3 },
  {
    from: 'linxm',
    with: ['chenyn', 'zhaozx', 'sunrx', 'wujj'],
    name: '2.2 版本排期',
    start: [1, '10:00'],
    status: 0,
    remark: '<p>请提前估好各自的工作量。</p>',
  },
  {
    from: 'huangyt',
    with: ['linxm', 'zhengkx', 'liusy'],
    name: '秋季展会筹备',
    start: [2, '14:30'],
    status: 0,
  },
]

export function seedMeetings(services: Services, companyId: string) {
  const { people } = services
  if (!people.hasSamplePeople(companyId)) return
  const now = services.now()
  let clock = now
  const sampleServices = forSamples(services, () => clock)
  const meetings = meetingsOf(sampleServices)
  const recordings = recordingsOf(sampleServices)

  for (const { from, with: others, name, start, status, isMemo, ...texts } of samples) {
    const startsAt =
      typeof start === 'number' ? now - start * minute : toTimestamp(`${addDays(now, start[0])} ${start[1]}`)
    const host: SessionUser = people.byUserName(from)
    clock = isMemo ? startsAt : Math.min(startsAt - hour, now)
    const form = meetingForm.parse({
      meetingName: name,
      meetingType: isMemo ? 2 : 1,
      stime: formatDate(startsAt),
      reminderStartTime: isMemo ? '' : 15,
      joinPersonList: others.map(other => ({ id: people.byUserName(other).userId })),
      ...texts,
    })
    const meetingId = meetings.save(host, form)
    clock = Math.min(startsAt, now)
    if (status) recordings.setStatus(host, '', { meetingId, status: 1 })
    if (status === 3) recordings.setStatus(host, '', { meetingId, status: 3 })
    if (status === 2) meetings.save(host, meetingForm.parse({ meetingId, status }))
  }
}
