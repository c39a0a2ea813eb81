import { HonoRequest } from 'hono/request'
import { expect, it, vi } from 'vitest'
import type { z } from 'zod'
import { dictionaries } from './dictionaries/entries'
import { openCompany } from './testing'

/**
 * What requests ask about now: `fill` makes each route's body and query of its schema, with this id in every place
 * that takes one. With `whole` it fills in also what may be left out.
 */
const asked = vi.hoisted(() => ({
  id: '',
  caller: '',
  whole: false,
  /** The route takes what may be left out. */
  hasMore: false,
  /** The id has reached the route. */
  hasId: false,
}))

vi.mock(import('./answers'), async original => {
  const answers = await original()
  const filled: typeof answers.checked = (_, schema) => {
    asked.hasMore ||= hasOptional(schema)
    const form = fill(schema)
    asked.hasId ||= !!JSON.stringify(form)?.includes(asked.id)
    return answers.checked(form, schema)
  }
  return {
    ...answers,
    body: async (c, schema) => (asked.id ? filled(c, schema) : answers.body(c, schema)),
    query: (c, schema) => (asked.id ? filled(c, schema) : answers.query(c, schema)),
    checked: (value, schema) => (asked.id ? filled(value, schema) : answers.checked(value, schema)),
  }
})

const readQuery = HonoRequest.prototype.query
/** Routes without a schema find the id under every name they ask for. */
vi.spyOn(HonoRequest.prototype, 'query').mockImplementation(function (this: HonoRequest, ...name: string[]) {
  if (!asked.id) return readQuery.apply(this, name as []) as never
  asked.hasId = true
  return (name.length ? asked.id : new Proxy({}, { get: () => asked.id })) as never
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

/** Whether a schema takes less than it may have. */
const known = new Map<z.ZodType, boolean>()
function hasOptional(schema: z.ZodType) {
  if (!known.has(schema)) {
    const { whole } = asked
    const [more, less] = [true, false].map(whole => {
      asked.whole = whole
      return fill(schema)
    })
    asked.whole = whole
    known.set(schema, schema.safeParse(less).success && JSON.stringify(more) !== JSON.stringify(less))
  }
  return known.get(schema)!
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

/** What people do with records that they can't change otherwise. */
const readersRoutes = [
  // Who has read it shows with it.
  'GET /api/report-logic/report/v1/getInfo/:id',
  // For themselves.
  'PUT /api/workOrder/markEmphasis/:id',
  'PUT /api/workOrder/deEmphasis/:id',
  // Whoever is invited begins a meeting and records it.
  'POST /api/office/meeting/changeStatus',
  // Customers of the pool wait for that.
  'GET /api/customer/v1/publicPoolCollection/:id',
  // What a leaver had to do goes to others.
  'DELETE /api/sys/monitor/v1/online/logoutAndDel',
]

// Its clock stands still: what comes by itself would be taken for the work of a request.
const start = Date.now()
const { as, company, services } = await openCompany({ now: () => start })
const { access, db, people, sessions } = services
const visited = people.companies.find({ where: { companyCode: 'CG' } })!.id

const routes = [...new Set(company.routes.map(({ method, path }) => `${method} ${path}`))].filter(
  route => !/^ALL .*\*$/.test(route),
)

async function call(route: string, token: string, id = '1') {
  const [method, path] = route.split(' ')
  const url = path.replace(':date', '2025-03-05').replace(/:\w+(\{[^}]*\})?\??|\*/g, id)
  return (await company.request(url, { method, headers: { Authorization: token } })).text()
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

const textsOf = (value: unknown): string[] =>
  value && typeof value === 'object' ? Object.values(value).flatMap(textsOf) : [String(value)]

/** Which records have changed since it was last asked. */
db.exec(`create temp table changed (id text, kind text);
  create temp trigger after_change after update on main.records when old.data <> new.data
    begin insert into changed values (old.id, old.kind); end;
  create temp trigger after_removal after delete on main.records
    begin insert into changed values (old.id, old.kind); end;`)
const takeChanged = () =>
  db.prepare('delete from changed returning id, kind').all() as Pick<Row, 'id' | 'kind'>[]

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

/** Asks every route about one record of each kind, in someone's name. */
async function askAll(
  caller: { id: string },
  records: Row[],
  judge: (route: string, kind: string, answer: string, changed: ReturnType<typeof takeChanged>) => void,
) {
  let token = ''
  async function ask(route: string, { id, kind }: Row, whole: boolean) {
    // Some routes end the session or the account.
    if (people.accounts.get(caller.id)!.gone) people.accounts.change(caller.id, { gone: undefined })
    if (!sessions.userOf(token)) token = sessions.start(caller.id)
    takeChanged()
    Object.assign(asked, { id, whole, caller: caller.id, hasId: /[:*]/.test(route) })
    const answer = await call(route, token, id)
    asked.id = ''
    await services.agenda.settle()
    judge(route, kind, answer, takeChanged())
  }

  const samples = [...new Map(records.map(row => [row.kind, row])).values()]
  for (const route of routes.filter(route => ![...openRoutes, ...sharedRoutes].includes(route))) {
    asked.hasMore = false
    for (const whole of [true, false])
      for (const sample of whole || asked.hasMore ? samples : []) {
        await ask(route, sample, whole)
        // A route that takes no id gets the same with every sample.
        if (!asked.hasId) break
      }
  }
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
  const closedIds = new Set(closed().map(({ id }) => id))
  expect(secrets.length).toBeGreaterThan(5)

  /** Most answers are the same refusals. */
  const harmless = new Set<string>()
  const faults = new Set<string>()
  await askAll(caller, closed(), (route, kind, answer, changed) => {
    const secret = harmless.has(answer) ? undefined : secrets.find(text => answer.includes(text))
    if (!secret) harmless.add(answer)
    else faults.add(`${route} shows a ${kind}: ${secret}`)
    for (const { id, kind } of changed) if (closedIds.has(id)) faults.add(`${route} changes a ${kind}`)
    if (asked.whole && answer.includes('"field":')) faults.add(`${route} gets no valid form: ${answer}`)
    if (answer.includes('服务器异常')) faults.add(`${route} breaks on a ${kind}`)
  })
  expect([...faults]).toEqual([])
})

it('lets who only reads something change nothing of it', async () => {
  const caller = people.accounts.find({ where: { userName: 'chenyn' } })!
  const user = people.user(caller.id)!
  const others = rows().filter(
    ({ id, kind, company, owner }) =>
      company === visited &&
      ![id, owner].includes(caller.id) &&
      (access.canRead(id, user) || colleaguesShare.includes(kind)) &&
      !access.canChange(id, user),
  )
  const ids = new Set(others.map(({ id }) => id))
  const faults = new Set<string>()
  await askAll(caller, others, (route, _, __, changed) => {
    for (const { id, kind } of changed)
      if (ids.has(id) && !readersRoutes.includes(route)) faults.add(`${route} changes a ${kind}`)
  })
  expect([...faults]).toEqual([])
})
