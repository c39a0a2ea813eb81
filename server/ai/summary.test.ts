import { expect, it } from 'vitest'
import { settings } from '../settings'
import { writeMinutes } from './summary'

it('quickly makes short minutes of a long transcript without punctuation', async () => {
  const talk = '今天讨论了项目的进度和预算以及下个月的计划'.repeat(4000)
  const begin = performance.now()
  let minutes = ''
  for await (const part of writeMinutes(talk, settings, new AbortController().signal)) minutes += part
  expect(minutes.split('\n- ')).toHaveLength(9)
  expect(minutes.length).toBeLessThan(1000)
  expect(performance.now() - begin).toBeLessThan(2000)
})
