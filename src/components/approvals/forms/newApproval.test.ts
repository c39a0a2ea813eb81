// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { estimatedDays, newBuiltInRecord } from './newApproval'

it.each([
  [[1440, 720], 1.5],
  [[1440, 0], 1],
  [[60], 0],
  [[1007], 0.6],
])('time limits of %o minutes are %d days', (limits, days) => {
  expect(estimatedDays(limits)).toBe(days)
})

it('prefills a makeup card with the missed clock-in or clock-out', () => {
  const kind = { templateType: '2', workflowType: '4', workflowSubtype: '4' }
  const missed = { cardTime: '2024-05-06 18:00', checkinType: '2', commuteTimes: '1' }
  expect(newBuiltInRecord(kind, missed)).toMatchObject({
    attendanceDate: '2024-05-06',
    makeupCardTime: '18:00',
    checkinType: 2,
    commuteTimes: 1,
  })
  expect(newBuiltInRecord(kind)).toMatchObject({ attendanceDate: '', checkinType: '', commuteTimes: '' })
  expect(newBuiltInRecord({ ...kind, templateType: 1 })).toBeNull()
})
