import { expect, it } from 'vitest'
import type { StaffLists } from '@/api/records/people'
import type { TodoStatus } from '@/api/records/todos'
import { onlineFiles, flagsOf, countdown, toQuery, defaultTabs, type TodoTabs, mergeReceivers } from './rules'

const people = (...ids: string[]) => ids.map(userId => ({ userId }) as StaffLists['defaultPersonnel'][0])
const staff: StaffLists = {
  superiorPersonnel: people('zhou'),
  subordinateStaff: people('chen', 'zhou'),
  defaultPersonnel: [],
}

it.each<[what: string, tabs: Partial<TodoTabs>, asked: object]>([
  ['at first what is underway', {}, { showType: 1, status: 2 }],
  ['what waits for a review', { showType: 5 }, { showType: 1, status: 3 }],
  [
    'superiors',
    { level: 2, status: 1 },
    { showType: 4, status: 1, chatWithId: 'zhou', excludedObjectId: '' },
  ],
  ['the user alone', { level: 4 }, { showType: 4, chatWithId: 'lin' }],
  [
    'everyone else, each once',
    { level: 5 },
    { showType: 6, chatWithId: '', excludedObjectId: 'zhou,chen,lin' },
  ],
])('asks the server for %s', (_, tabs, asked) => {
  expect(toQuery({ ...defaultTabs(), ...tabs }, staff, 'lin')).toMatchObject(asked)
})

it.each<[statuses: TodoStatus[], flags: string]>([
  [[4, 4], 'isCancel hideDown'],
  [[3, 6], 'isComplete hideDown'],
  [[6, 6], 'isComplete isReviewed hideDown'],
  [[3, 4], 'hideDown'],
  [[2, 6], ''],
  [[], 'isComplete isReviewed isCancel hideDown'],
])('combines the statuses %j to "%s"', (statuses, flags) => {
  const set = Object.entries(flagsOf({ statuses })).filter(([, isSet]) => isSet)
  expect(set.map(([name]) => name).join(' ')).toBe(flags)
})

it('counts down to the deadline, then counts the delay', () => {
  const now = new Date('2025-03-05T10:00').getTime()
  expect(countdown('2025-03-06 11:00:00', now)).toEqual({ status: 2, text: '剩余1天1时0分0秒' })
  expect(countdown('2025-03-05 09:59:00', now)).toEqual({ status: 1, text: '已超时0天0时1分0秒' })
})

it('finds the files that can be opened online', () => {
  const files = [
    { type: 'pdf', url: '/files/a.pdf' },
    { type: 'PPT', fileUrl: '/files/b.ppt' },
    { type: 'docx' },
    { type: 'png', url: '/files/c.png' },
  ]
  expect(onlineFiles(JSON.stringify(files)).map(({ type }) => type)).toEqual(['pdf', 'PPT'])
  expect(onlineFiles(null)).toEqual([])
})

it('keeps people who are not in the picker, except colleagues who have left', () => {
  const before = [
    { id: 'visitor', name: '陆思齐' },
    { id: 'chen', name: '陈一诺', isColleague: true },
    { id: 'leaver', name: '赵子轩', isColleague: true },
  ]
  const picked = [{ id: 'wu', name: '吴俊杰', type: 3 as const, code: 'CG-wu' }]
  expect(mergeReceivers(picked, before, id => id === 'chen').map(({ id }) => id)).toEqual(['wu', 'visitor'])
})
