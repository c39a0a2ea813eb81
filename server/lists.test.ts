import { expect, it, vi } from 'vitest'
import { Records } from './storage/records'
import { openCompany } from './testing'

type Query = (sql: string, ...values: unknown[]) => unknown[]

/** Lists that may be read whole, since they stay short: a few entries per person, or dozens per company. */
const wholeLists = [
  '/cozeAgents/myBotsList',
  '/oss/transfer/list',
  '/email/emailUser/userList',
  '/todos/v1/getJobPersonnelList',
  '/sys/user/v1/visitorList',
  '/myShareUser',
  '/sys/department/v1/list',
  // Key items of the to-dos on a page.
  '/todos/v1/agencyJobMergeList',
]

it('reads the pages of all lists by an index, so that 20,000 records take no longer than 200', async () => {
  const queries = vi.spyOn(Records.prototype as unknown as { all: Query }, 'all')
  const readWhole = vi.spyOn(Records.prototype, 'list')
  const { as, app, services } = await openCompany()
  const { token, get, post } = as('linxm')

  const [group] = services.chat.groups.list(services.people.byUserName('linxm').userCode)
  const file = { fileShowName: 'a.txt', fileType: 'txt', filePath: `files/${'a'.repeat(32)}.txt` }
  await post(`/system/list/recover/${(await post('/system/list/addFile', file)).data.pkid}`)
  const [{ botId }] = (await get('/cozeAgents/myBotsList')).data
  const question = { method: 'POST', headers: { Authorization: token } }
  const body = JSON.stringify({ botId, content: '预算' })
  await (await app.request('/api/cozeAgents/chat', { ...question, body })).text()

  // Also finds the lists of new domains, if their paths contain one of these words.
  const lists = app.routes.filter(({ path }) => /^\/api\/[^:*]*(list|page|my|search)[^:*]*$/i.test(path))
  const whole = new Set<string>()
  for (const { method, path } of lists) {
    readWhole.mockClear()
    if (method === 'GET') await get(path.slice('/api'.length))
    if (method === 'POST') await post(path.slice('/api'.length))
    if (readWhole.mock.calls.some(([filter]) => !filter?.where?.id)) whole.add(path.slice('/api'.length))
  }
  expect(
    [...whole].filter(path => !wholeLists.includes(path)),
    'Use `records.page` in these routes, which read all records of a list, or add them to `wholeLists`',
  ).toEqual([])
  for (const path of [
    '/system/list/list?listType=1',
    '/system/list/list?status=0',
    '/oss/transfer/list?transferType=1',
    `/im/notice/list?groupId=${group.groupID}`,
    ...[1, 2, 3, 4].map(operation => `/workflow/v1/list?operation=${operation}`),
    ...[1, 2, 3, 4, 5].map(showType => `/workOrder/queryWorkOrderDetailList?showType=${showType}`),
  ])
    expect(await get(path)).toMatchObject({ code: expect.toBeOneOf([1000, 200]) })

  // Sorting is fine for lists that are read as a whole, for single records and for a few ids.
  const pages = queries.mock.calls.filter(
    ([sql, ...values]) =>
      sql.endsWith('limit ? offset ?') && Number(values.at(-2)) > 1 && !/list\.id (in|=)/.test(sql),
  )
  expect(new Set(pages.map(([sql]) => sql)).size).toBeGreaterThan(10)
  const slow = pages.flatMap(([sql, ...values]) => {
    const steps = services.db.prepare(`explain query plan ${sql}`).all(values) as { detail: string }[]
    return steps.some(({ detail }) => /TEMP B-TREE|SCAN (list|lead)/.test(detail)) ? sql : []
  })
  expect([...new Set(slow)]).toEqual([])
})
