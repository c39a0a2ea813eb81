import { expect, it } from 'vitest'
import { dictionaries } from './dictionaries/entries'
import { openCompany } from './testing'

/** What can be used without a session. Whoever adds a route here has thought about what it gives away. */
const openRoutes = [
  'GET /api/captchaImage',
  'GET /api/getSmsCode',
  'GET /api/getSmsCodeNew',
  'GET /api/selectMoreCompany/:name',
  'POST /api/login',
  'POST /api/resetPwd',
  'POST /api/weixin/appWxinLogin',
  'POST /api/weixin/appBindPhone',
  'POST /api/autoBindLogin',
  'POST /api/admin/company/v1/checkCompanyCode',
  'POST /api/system/user/register',
  'POST /api/system/company/request',
  'GET /api/fm/v1/privacyPolicy',
  'GET /api/system/dict/data/list',
  // Missing wherever anybody else reaches the server.
  'POST /api/development/samples',
  // Pictures and players send no token: the names of files can't be guessed.
  'ALL /files/:name',
  'GET /files/:name',
  'GET /oss/icon/*',
  'GET /oss/clooud/*',
  'GET /repository/article/*',
  'GET /jod/file/*',
  'GET /oss/banner/:name{[0-9]+\\.svg}',
  // Opened with a code for one use.
  'GET /webView/file',
]

/** What companies share with each other on purpose. */
const sharedRoutes = [
  // Whoever knows a phone number or a chat account may learn whose it is, to become a friend.
  'GET /api/config/v1/searchUser',
  'GET /api/sys/user/v1/getUserByCode/:userCode',
]

const { company, services } = await openCompany()
const { db, people, sessions } = services

const routes = [...new Set(company.routes.map(({ method, path }) => `${method} ${path}`))].filter(
  route => !/^ALL .*\*$/.test(route),
)

async function call(route: string, token: string, id = '1', data: object = {}) {
  const [method, path] = route.split(' ')
  const url = path.replace(/:\w+(\{[^}]*\})?\??|\*/g, id)
  const isGet = method === 'GET'
  const query = new URLSearchParams(Object.entries(data).map(([name, value]) => [name, String(value)]))
  const response = await company.request(isGet ? `${url}?${query}` : url, {
    method,
    headers: { Authorization: token },
    body: isGet ? undefined : JSON.stringify(data),
  })
  return response.text()
}

it('lets strangers reach the open routes only', async () => {
  const reached: string[] = []
  for (const route of routes) {
    const answer = await call(route, 'no-session')
    if (!openRoutes.includes(route) && !answer.includes('"code":1002')) reached.push(route)
  }
  expect(reached).toEqual([])
})

interface Row {
  id: string
  kind: string
  data: string
}

/** Every name under which the app sends an id. */
const api = import.meta.glob<string>('../src/api/**/*.ts', { query: '?raw', import: 'default', eager: true })
const idNames = new Set(
  [
    ...Object.values(api)
      .join()
      .matchAll(/\b(\w*(?:id|Id|ID)s?)\??:/g),
  ].map(([, name]) => name),
)
const idsAs = (id: string) =>
  Object.fromEntries([...idNames].map(name => [name, name.endsWith('s') ? [id] : id]))

const textsOf = (value: unknown): string[] =>
  value && typeof value === 'object' ? Object.values(value).flatMap(textsOf) : [String(value)]

it('keeps each company to itself', async () => {
  const rowsWhere = (condition: string, ...values: string[]) =>
    db.prepare(`select id, kind, data from records where ${condition} order by id`).all(...values) as Row[]
  const visited = people.companies.find({ where: { companyCode: 'CG' } })!.id
  const visitor = people.accounts.find({ where: { userName: 'songjn' } })!

  const known = JSON.stringify([rowsWhere('company <> ?', visited), [...dictionaries]])
  const secrets = rowsWhere('company = ?', visited)
    .flatMap(({ data }) => textsOf(JSON.parse(data)))
    .filter(text => /\p{Script=Han}{3}/u.test(text) && !known.includes(text))
  const samples = new Map(rowsWhere('company = ?', visited).map(row => [row.kind, row]))

  const faults: string[] = []
  for (const route of routes.filter(route => ![...openRoutes, ...sharedRoutes].includes(route)))
    for (const { id, kind, data } of samples.values()) {
      // Some routes end the session or the account.
      if (!people.accounts.get(visitor.id))
        people.accounts.insert(visitor, { company: visitor.companyId }, visitor.id)
      const before = JSON.stringify(rowsWhere('company = ?', visited))
      const answer = await call(route, sessions.start(visitor.id), id, { ...idsAs(id), ...JSON.parse(data) })
      const secret = secrets.find(text => answer.includes(text))
      if (secret) faults.push(`${route} shows a ${kind}: ${secret}`)
      if (JSON.stringify(rowsWhere('company = ?', visited)) !== before)
        faults.push(`${route} changes a ${kind}`)
      if (answer.includes('服务器异常')) faults.push(`${route} breaks on a ${kind}`)
    }
  expect(faults).toEqual([])
})
