// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { post, put } from './request'

/** The marks of the requests in the order in which they were sent. */
const marks: string[] = []
let answer: () => Promise<Response>
const good = async () => Response.json({ code: 1000 })
const lost = () => Promise.reject(new Error('no line'))
beforeEach(() => {
  marks.length = 0
  answer = good
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.stubGlobal('fetch', (_: string, { headers }: { headers: Record<string, string> }) => {
    marks.push(headers['Idempotency-Key'])
    return answer()
  })
})
/** Equal marks as equal numbers. */
const sent = () => marks.map(mark => marks.indexOf(mark))

const save = (title = '巡检') => post('/workOrder/insertByAddBo', { title })

it('marks a request alike until an answer has come', async () => {
  answer = lost
  await save()
  answer = async () => new Response('<html>Bad gateway</html>', { status: 502 })
  await save()
  answer = good
  await Promise.all([save(), save(), save('保养')])
  await save()
  expect(sent()).toEqual([0, 0, 0, 0, 4, 5])
})

it('knows after a reload of the app what was on its way', async () => {
  answer = () => new Promise(() => {})
  void save()
  answer = good
  vi.resetModules()
  const reloaded = await import('./request')
  for (let time = 0; time < 2; time++) await reloaded.post('/workOrder/insertByAddBo', { title: '巡检' })
  expect(sent()).toEqual([0, 0, 2])
})

it('takes what is wanted again after a change for a new wish', async () => {
  const mark = (way: string) => put(`/workOrder/${way}/7`)
  answer = lost
  await mark('markEmphasis')
  answer = good
  await mark('deEmphasis')
  await mark('markEmphasis')
  expect(sent()).toEqual([0, 1, 2])
})
