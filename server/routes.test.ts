import { expect, it, vi } from 'vitest'
import type { z } from 'zod'
import { dictionaries } from './dictionaries/entries'
import { openCompany } from './testing'

/**
 * What requests ask about now: `fill` makes each route's body and query of its schema, with this id in every place
 * that takes one. With `whole` it fills in also what may be left out.
 */
const asked = vi.hoisted(() => ({ id: '', caller: '', whole: false }))

vi.mock(import('./answers'), async original => {
  const answers = await original()
  const filled: typeof answers.query = (_, schema) => answers.checked(fill(schema), schema)
  return {
    ...answers,
    body: async (c, schema) => (asked.id ? filled(c, schema) : answers.body(c, schema)),
    query: (c, schema) => (asked.id ? filled(c, schema) : answers.query(c, schema)),
  }
})

/** Fields for people: with anybody else in them, a form may be refused before its record is looked at. */
const forPeople = /principal|carbon|recipient|reciever|sender|approver|people|user/i

/** What fields take, the most telling first. A form that none of them fits gets its line here. */
const values = (name: string) => [
  ...(forPeople.test(name) ? [asked.caller, [asked.caller]] : [asked.id, [asked.id]]),
  1,
  ...(/^(start|stime)/i.test(name) ? ['2099-03-05', '2099-03-05 08:00'] : ['2099-03-06', '2099-03-06 08:00']),
  '2025-03',
  '08:00',
  '2099-03-05_1_1',
  dictionaries.get('work_type')![0].dictCode,
  '[]',
  'a@b.example',
  `/files/${'0'.repeat(32)}.pdf`,
  true,
]

function fill(schema: z.core.$ZodType, name = ''): unknown {
  const { def } = (schema as z.core.$ZodTypes)._zod
  const fits = (value: unknown) => (schema as z.ZodType).safeParse(value).success
  const parts = (): unknown => {
    switch (def.type) {
      case 'object':
        return Object.fromEntries(
          Object.entries(def.shape)
            .filter(([, field]) => asked.whole || field._zod.optin !== 'optional')
            .map(([key, field]) => [key, fill(field, key)]),
        )
      case 'array': {
        const entry = fill(def.element, name)
        return [1, 2, 3].map(length => Array<unknown>(length).fill(entry)).find(fits)
      }
      case 'literal':
        return def.values[0]
      case 'enum':
        return Object.values(def.entries)[0]
      case 'optional':
      case 'nullable':
      case 'default':
      case 'catch':
        return fill(def.innerType, name)
      case 'pipe':
        return [def.in, def.out]
          .filter(end => (end as z.core.$ZodTypes)._zod.def.type !== 'transform')
          .flatMap(end => [fill(end, name), JSON.stringify(fill(end, name))])
          .find(fits)
      case 'union':
        return def.options.map(option => fill(option, name)).find(fits)
    }
  }
  const whole = parts()
  return whole !== undefined && fits(whole) ? whole : (values(name).find(fits) ?? whole)
}

/** What can be used without a session. Whoever adds a route here has thought about what it gives away. */
const openRoutes = [
  'GET /api/captchaImage',
  'GET /api/getSmsCode',
  'GET /api/getSmsCodeNew',
  'GET /api/selectMoreCompany/:name',
  'POST /api/login',
  // Takes visitors only.
  'POST /api/loginDebug',
  'POST /api/resetPwd',
  'POST /api/weixin/appWxinLogin',
  'POST /api/weixin/appBindPhone',
  'POST /api/autoBindLogin',
  'DELETE /api/session/:id',
  'POST /api/admin/company/v1/checkCompanyCode',
  'POST /api/system/user/register',
  'POST /api/system/company/request',
  'GET /api/fm/v1/privacyPolicy',
  'GET /api/system/dict/data/list',
  // Missing wherever anybody else reaches the server.
  'POST /api/development/notices',
  // Pictures and players send no token: the names of files can't be guessed.
  'ALL /files/:name/:shownName?',
  'GET /files/:name/:shownName?',
  'GET /oss/icon/*',
  'GET /oss/clooud/*',
  'GET /repository/article/*',
  'GET /jod/file/*',
  'GET /oss/banner/:name{[0-9]+\\.svg}',
  // Opened with a code for one use.
  'GET /webView/file',
  'GET /webView/workReport',
  'GET /webView/targetPlanLuckySheet',
  // Shows what an author has shared with the whole company, by an id that nobody guesses.
  'GET /publicDetails',
  // The same for everybody.
  'GET /webView/mailCode',
]

/** What companies share with each other on purpose. */
const sharedRoutes = [
  // Whoever knows a phone number or a chat account may learn whose it is, to become a friend.
  'GET /api/config/v1/searchUser',
  'GET /api/sys/user/v1/getUserByCode/:userCode',
  // Whoever knows a user's id may follow what that one writes for all companies.
  'POST /api/universityExpert/queryExpertUser',
]

const { as, company, services } = await openCompany()
const { access, db, people, sessions } = services
const visited = people.companies.find({ where: { companyCode: 'CG' } })!.id

const routes = [...new Set(company.routes.map(({ method, path }) => `${method} ${path}`))].filter(
  route => !/^ALL .*\*$/.test(route),
)

async function call(route: string, token: string, id = '1', data: object = {}) {
  const [method, path] = route.split(' ')
  const url = path.replace(':date', '2025-03-05').replace(/:\w+(\{[^}]*\})?\??|\*/g, id)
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
  company: string
  owner: string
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

/** How much has been written so far. */
const written = () => (db.prepare('select total_changes() as count').get() as { count: number }).count

const rows = () => db.prepare('select * from records order by id').all() as Row[]

/** What a company shows its visitors too. */
const visitorsShare = ['company', 'text-template', 'approval-template', 'question-form', 'clock-in-place']
/** What everyone in a company may see of each other. */
const colleaguesShare = [...visitorsShare, 'department', 'account', 'person', 'article-type']

/** Something of each kind that the sample companies have none of, by someone who keeps it to themselves. */
async function fillGaps() {
  const lin = as('linxm')
  await lin.post('/marked/key/v1/add', { content: '下季度的加薪名单', source: 4 })
  const file = { fileNickName: '未公开的并购协议.pdf', fileShowName: '未公开的并购协议.pdf', fileType: 'pdf' }
  await lin.post('/system/list/addFile', { ...file, filePath: 'files/abc.pdf' })
  const [{ workOrderDetailId: businessId }] = (await lin.get('/workOrder/queryWorkOrderDetailList')).data.list
  await lin.post('/comment/v1/reply', { businessId, content: '只有参与的人知道' })
}

it.each([
  ['another company', 'songjn'],
  ['the same company', 'hejs'],
  ['the visitors', 'lusq'],
])('shows someone of %s nothing that is not theirs, also by its id', async (_, userName) => {
  await fillGaps()
  const caller = people.accounts.find({ where: { userName } })!
  const user = people.user(caller.id)!
  const isColleague = (row: Row) => row.company === caller.companyId || !row.company
  const shared = caller.visitor ? visitorsShare : colleaguesShare
  const isOpen = (row: Row) =>
    [row.owner, row.id].includes(caller.id) ||
    row.id === caller.sharedBy ||
    (isColleague(row) && shared.includes(row.kind)) ||
    access.canRead(row.id, user) ||
    // Who has read or likes something is shown with it.
    access.canRead(JSON.parse(row.data).subject?.split(' ').at(-1) ?? '', user)
  // What all companies see in one list belongs to none, but its author to one.
  const companyOf = ({ company, owner }: Row) => company || people.accounts.get(owner)?.companyId
  const closed = () => rows().filter(row => companyOf(row) === visited && !isOpen(row))

  const open = rows().filter(isOpen)
  // What someone writes for all companies has their name.
  const authors = people.users(open.map(({ owner }) => owner))
  const known = JSON.stringify([open, [...dictionaries], authors])
  const secrets = closed()
    .flatMap(({ data }) => textsOf(JSON.parse(data)))
    .filter(text => /\p{Script=Han}{3}/u.test(text) && !known.includes(text))
  const samples = new Map(closed().map(row => [row.kind, row]))
  const closedIds = new Set(closed().map(({ id }) => id))
  const closedNow = () => JSON.stringify(rows().filter(({ id }) => closedIds.has(id)))
  expect(secrets.length).toBeGreaterThan(5)

  const faults: string[] = []
  let before = closedNow()
  for (const route of routes.filter(route => ![...openRoutes, ...sharedRoutes].includes(route)))
    for (const [{ id, kind, data }, whole] of [...samples.values()].flatMap(
      row =>
        [
          [row, true],
          [row, false],
        ] as const,
    )) {
      // Some routes end the session or the account.
      people.accounts.change(caller.id, { gone: undefined })
      // What the caller writes must not look like what was found.
      const form = JSON.parse(data.replace(/\p{Script=Han}/gu, '某'))
      const token = sessions.start(caller.id)
      const start = written()
      Object.assign(asked, { id, whole, caller: caller.id })
      const answer = await call(route, token, id, { ...idsAs(id), ...form })
      asked.id = ''
      const secret = secrets.find(text => answer.includes(text))
      if (secret) faults.push(`${route} shows a ${kind}: ${secret}`)
      const after = written() === start ? before : closedNow()
      if (after !== before) faults.push(`${route} changes a ${kind}`)
      before = after
      if (whole && answer.includes('"field":')) faults.push(`${route} gets no valid form: ${answer}`)
      if (answer.includes('服务器异常')) faults.push(`${route} breaks on a ${kind}`)
    }
  expect(faults).toEqual([])
})
