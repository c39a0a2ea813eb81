import { expect, it, vi } from 'vitest'
import { idempotencyHeader } from './idempotency'
import { readJson } from './responses'
import { openCompany } from '../testing'

const { app, as, services } = await openCompany()
const chen = as('chenyn')

it.each([
  ['half a body', '/comment/v1/reply', '{"content":', '参数格式错误'],
  ['a field that is missing', '/system/list/addFile', '{"fileNickName":"a"}', '请填写文件名称'],
  ['a field with blanks', '/workOrder/insertByAddBo', '{"title":" "}', '请填写标题'],
  ['a long text', '/workOrder/insertByAddBo', `{"title":"${'x'.repeat(501)}"}`, '标题不能超过500个字'],
  [
    'a field of the wrong kind',
    '/comment/v1/reply',
    '{"businessId":"1","content":{}}',
    '内容填写有误，请修改后重试',
  ],
  ['what nobody has typed', '/comment/v1/reply', '{"businessId":[]}', '提交的内容有误，请返回后重试'],
  ['a list for a form', '/comment/v1/reply', '[]', '提交的内容有误，请返回后重试'],
  ['lists in lists without an end', '/comment/v1/reply', '['.repeat(2_000_000), '参数格式错误'],
  [
    'a batch of hundreds',
    `/email/emailBox/${Array.from({ length: 101 }, (_, id) => id).join()}`,
    '',
    '一次最多操作100条',
    'DELETE',
  ],
  ['more than anyone writes', '/comment/v1/reply', `"${'x'.repeat(5_000_000)}"`, '内容过大'],
  ['a broken address', '/comment/v1/remove/%E0%A4%A', '{}', '接口不存在'],
])('refuses %s', async (_, path, body, msg, method = 'POST') => {
  const response = await app.request(`/api${path}`, {
    method,
    headers: { Authorization: chen.token },
    body,
  })
  expect(await response.json()).toMatchObject({ code: 1001, msg })
})

it.each([
  ['takes no long forms from strangers', '', { code: 1001, msg: '内容过大' }],
  ['asks whose session has ended to sign in, however long the form', 'ended', { code: 1002 }],
])('%s', async (_, token, answer) => {
  const request = { method: 'POST', headers: { Authorization: token }, body: 'x'.repeat(70_000) }
  for (const path of ['/login', '/comment/v1/reply'])
    expect(await (await app.request(`/api${path}`, request)).json()).toMatchObject(answer)
})

it('lets people read while nothing can be saved, but reports no change as saved', async () => {
  const lin = as('linxm')
  const { data: articles } = await lin.post('/repository/v2/queryList')
  const { data: reports } = await lin.post('/report-logic/report/v1/list', { operation: 1 })
  const exec = services.db.exec.bind(services.db)
  const disk = vi.spyOn(services.db, 'exec').mockImplementation(sql => {
    if (sql === 'commit') throw Object.assign(new Error('full'), { code: 'SQLITE_FULL' })
    return exec(sql)
  })
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  for (const { repositoryId, title } of articles.list)
    expect((await lin.get(`/repository/v2/getInfoById/${repositoryId}/0`)).data.title).toBe(title)
  for (const { id, title } of reports.list)
    expect((await lin.get(`/report-logic/report/v1/getInfo/${id}`)).data.title).toBe(title)
  const { companyId } = services.people.byUserName('linxm.hc')
  for (let tries = 0; tries < 2; tries++) {
    const response = await app.request('/api/switchCompany', {
      method: 'POST',
      headers: { Authorization: lin.token, [idempotencyHeader]: 'a' },
      body: JSON.stringify({ companyId }),
    })
    expect(await response.json()).toMatchObject({ code: 500 })
  }
  disk.mockRestore()
  log.mockRestore()
})

it('writes nothing outside of a transaction while people read and another program has locked the database', async () => {
  const { data: id } = await chen.post('/businessCircle/add', { content: '合作', accessory: '', scope: 1 })
  const lock = vi.spyOn(services.db, 'exec').mockImplementation(sql => {
    if (sql.startsWith('begin')) throw Object.assign(new Error('locked'), { code: 'SQLITE_BUSY' })
    return services.db
  })
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const response = await app.request(`/api/businessCircle/getDetailById/${id}?viewTime=5`, {
    headers: { Authorization: chen.token, [idempotencyHeader]: 'reading' },
  })
  expect(await response.json()).toMatchObject({ code: 1000, data: { content: '合作' } })
  expect(services.db.prepare("select * from answers where request like '%reading'").all()).toEqual([])
  lock.mockRestore()
  log.mockRestore()
})

it('accepts any number of brackets in texts', () => {
  const typed = ['['.repeat(200), '\\"{'.repeat(200)]
  expect(readJson(JSON.stringify(typed))).toEqual(typed)
})

const readable = new Set(
  app.routes
    .filter(({ method, path }) => method === 'GET' && path.startsWith('/api/') && !/[:*]/.test(path))
    .map(({ path }) => path.slice('/api'.length)),
)

it('tells the other phones of a user about changes, but not about requests that pages send by themselves', async () => {
  const { phones, sessions } = services.chat
  const user = services.people.byUserName('chenyn').userCode
  const heard: string[] = []
  const [here, there] = ['here', 'there'].map(device => {
    const session = device === 'here' ? sessions.idOf(chen.token) : device
    const send = () => heard.push(device)
    return { user, device, session, isLive: true, send, bufferedBytes: () => 0, disconnect() {} }
  })
  phones.add(here)
  phones.add(there)
  const { code } = await chen.post('/marked/key/v1/add', {
    content: '周五前回复',
    source: 4,
    priority: 2,
    accessory: null,
  })
  expect(code).toBe(1000)
  // Phones are notified a little later if the server is busy.
  await vi.waitFor(() => expect(heard).toEqual(['there']))
  // Lists reload when they are notified. A list whose own request caused a notice would reload forever.
  for (const path of readable) {
    await chen.get(path)
    expect([path, ...heard]).toEqual([path, 'there'])
  }
  phones.remove(here)
  phones.remove(there)
})

const names =
  'pageNum pageSize status type showType listType businessType source label msgType dictType'.split(' ')

it.each(['-1', '__proto__', '999', '1e99', '', '%00', "'"])(
  'accepts or refuses the query %j',
  async value => {
    for (const path of readable) {
      const answer = await chen.get(`${path}?${names.map(name => `${name}=${value}`).join('&')}`)
      expect(answer.msg, path).not.toContain('服务器异常')
    }
  },
)
