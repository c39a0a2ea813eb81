import { expect, it } from 'vitest'
import { statusAfterReport } from './status'

type State = Parameters<typeof statusAfterReport>[0]

it.each<
  [what: string, job: State['status'], report: [State['status'], number], isOver: boolean, expected: number]
>([
  ['progress', 1, [2, 30], false, 2],
  ['progress alone', 1, [1, 30], false, 2],
  ['all of it', 2, [2, 100], false, 3],
  ['done, whatever the progress says', 2, [3, 60], false, 3],
  ['all of it after the end', 5, [5, 100], true, 3],
  ['progress after the end', 5, [2, 60], true, 5],
  ['progress as it was, with a later end', 5, [5, 60], false, 2],
  ['something missing after all', 3, [2, 90], false, 2],
  ['something missing after the end', 3, [2, 90], true, 5],
  ['on what was cancelled', 4, [4, 100], false, 4],
])('updates the status after a report: %s', (_, status, [reported, schedule], isOver, expected) => {
  expect(statusAfterReport({ status, schedule: 0 }, { status: reported, schedule }, isOver)).toBe(expected)
})
