import { expect, it } from 'vitest'
import type { WorkflowDetails } from '@/api/records/approvals'
import {
  prefilledForm,
  BusinessTripRecord,
  recordToSend,
  LeaveInfo,
  LeaveInfoDetailEdit,
  MakeupCardRecord,
  OvertimeRecord,
  OvertimeRecordItem,
} from './records'

const userId = 'u1'
const file = { uid: 1, name: 'a.png', url: '/a.png', type: 'png' }
const span = { stime: '2025-03-03 09:00:00', etime: '2025-03-04 18:00:00' }
const leaveDay = new LeaveInfoDetailEdit({
  ...span,
  duration: 7.5,
  leaveDate: '2025-03-03',
  leaveType: 3,
  userId,
})
const overtimeDay = new OvertimeRecordItem({
  overtimeDate: '2025-03-03',
  stime: '18:30',
  etime: '21:00',
  duration: '2.5',
})

it.each([
  [
    'leave',
    { workflowType: '1', workflowSubtype: '3' },
    Object.assign(new LeaveInfo(), { duration: '7.5', leaveInfoDetailEditBos: [leaveDay] }),
    'leaveInfoEditBo',
    {
      leavePerson: userId,
      leaveType: 3,
      duration: 450,
      leaveInfoDetailEditBos: [{ ...leaveDay, duration: 450 }],
    },
  ],
  [
    'outing',
    { workflowType: 4, workflowSubtype: 1 },
    Object.assign(new LeaveInfo(), { duration: 1.25, leaveInfoDetailEditBos: [leaveDay] }),
    'outingRecordEditBo',
    { outingPerson: userId, duration: 75, leaveInfoDetailEditBos: undefined },
  ],
  [
    'business trip',
    { workflowType: 4, workflowSubtype: 2 },
    Object.assign(new BusinessTripRecord(), span),
    'businessTripRecordEditBo',
    span,
  ],
  [
    'overtime',
    { workflowType: 4, workflowSubtype: 3 },
    Object.assign(new OvertimeRecord(), { duration: 0.3, detailEditBos: [overtimeDay] }),
    'overtimeRecordEditBo',
    {
      duration: 18,
      detailEditBos: [
        { ...overtimeDay, stime: '2025-03-03 18:30:00', etime: '2025-03-03 21:00:00', duration: 150 },
      ],
    },
  ],
  [
    'makeup card',
    { workflowType: 4, workflowSubtype: 4 },
    new MakeupCardRecord(),
    'makeupCardRecordEditBo',
    { createId: userId },
  ],
  ['no built-in form', { workflowType: 2, workflowSubtype: 1 }, new LeaveInfo(), '', {}],
] as const)('converts for the server: %s', (_, kind, record, key, changed) => {
  record.attachment = [file]
  const before = JSON.stringify(record)
  const sent = recordToSend(record, { ...kind, userId })
  expect(sent.key).toBe(key)
  expect(sent.form).toMatchObject({ attachment: JSON.stringify([file]), ...changed })
  expect(JSON.stringify(record)).toBe(before)
})

const text = { attachment: JSON.stringify([file]), reason: '搬家', remark: '' }

it.each<[string, Partial<WorkflowDetails>, object]>([
  [
    'leave',
    {
      AdLeaveInfo: {
        ...text,
        ...span,
        leaveType: 3,
        duration: 450,
        details: [{ ...leaveDay, duration: 450 }],
      },
    },
    { attachment: [file], duration: 7.5, leaveType: 3, leaveInfoDetailEditBos: [leaveDay] },
  ],
  [
    'outing with damaged files',
    { AdOutingRecord: { ...text, ...span, attachment: 'x', outingPerson: userId, duration: 90 } },
    { attachment: [], duration: 1.5, leaveInfoDetailEditBos: [] },
  ],
  [
    'overtime',
    {
      AdOvertimeRecord: {
        ...text,
        ...span,
        duration: 150,
        compensationMethod: 2,
        exchangeMethod: 1,
        overtimePersonnel: '',
        details: [
          {
            overtimeDate: '2025-03-03 00:00:00',
            stime: '2025-03-03 18:30:00',
            etime: '2025-03-03 21:00:00',
            duration: 150,
          },
        ],
      },
    },
    {
      duration: 2.5,
      detailEditBos: [{ overtimeDate: '2025-03-03', stime: '18:30', etime: '21:00', duration: 2.5 }],
    },
  ],
  [
    'makeup card',
    {
      AdMakeupCardRecord: {
        attachment: text.attachment,
        attendanceDate: '2025-03-03 00:00:00',
        makeupCardTime: '2025-03-03 09:00:00',
        makeupCardReason: '忘记',
        checkinType: 1,
        commuteTimes: 1,
      },
    },
    { attachment: [file], attendanceDate: '2025-03-03', makeupCardTime: '09:00' },
  ],
])('copies an earlier approval: %s', (_, details, expected) => {
  const record = prefilledForm(details)
  expect(record).toMatchObject(expected)
  expect(record).not.toHaveProperty('exchangeMethod', expect.anything())
})
