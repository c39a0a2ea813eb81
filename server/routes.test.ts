import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { HonoRequest } from 'hono/request'
import Database from 'libsql'
import { expect, it, vi } from 'vitest'
import type { z } from 'zod'
import { searchedKinds } from './ai/sources'
import { createApp } from './app'
import { dictionaries } from './dictionaries/dictionaries'
import { newId } from './storage/records'
import { idempotencyHeader } from './http/idempotency'
import { fieldNames } from './http/fieldNames'
import { openServices } from './services'
import { settings } from './settings'
import { openCompany } from './testing'

/**
 * The current test request. `fill` makes up the body and the query of each route from its schema, with `id` in every
 * field that accepts one.
 */
const probe = vi.hoisted(() => ({
  id: '',
  key: '',
  /** Other records to which the record with this id refers. Forms contain their ids too. */
  references: {} as Record<string, unknown>,
  callerId: '',
  includesOptional: false,
  /** One of `choices`, which the next form has to use. */
  choice: {} as Record<string, unknown>,
  /** Alternatives that the route accepts in its form, such as kinds, states and scopes. */
  choices: new Map<string, Record<string, unknown>>(),
  /** The fields of the forms of all routes, with their names. */
  fields: new Map<z.ZodType, string>(),
  /** The fields of the current form, with their names. */
  form: new Map<z.ZodType, string>(),
  isForm: false,
  hasOptionalFields: false,
  /** Whether the route has received the id. */
  hasId: false,
}))

vi.mock(import('./http/responses'), async original => {
  const answers = await original()
  const filled: typeof answers.validate = (_, schema) => {
    probe.hasOptionalFields ||= hasOptional(schema)
    const form = fill(schema)
    probe.hasId ||= !!JSON.stringify(form)?.includes(probe.id)
    return answers.validate(form, schema)
  }
  return {
    ...answers,
    body: async (c, schema) => {
      probe.isForm = true
      return probe.id ? filled(c, schema) : answers.body(c, schema)
    },
    query: (c, schema) => (probe.id ? filled(c, schema) : answers.query(c, schema)),
    validate: (value, schema) => (probe.id ? filled(value, schema) : answers.validate(value, schema)),
  }
})

const readQuery = HonoRequest.prototype.query
/** Routes without a schema get the id as the value of every query parameter. */
vi.spyOn(HonoRequest.prototype, 'query').mockImplementation(function (this: HonoRequest, ...name: string[]) {
  if (!probe.id) return readQuery.apply(this, name as []) as never
  probe.hasId = true
  return (name.length ? probe.id : new Proxy({}, { get: () => probe.id })) as never
})

/**
 * Fields for users. They get the caller's id, since a form with another id may be refused before its record is
 * checked.
 */
const userFields = /createId|principal|carbon|recipient|reciever|sender|approver|people|user/i

/** Values to try in a field, the most useful first. If none of them fits a new form, add one. */
const values = (name: string) => [
  // Without a value, routes return the first page.
  ...(/^page/.test(name) ? [undefined] : []),
  ...(userFields.test(name) ? [probe.callerId, [probe.callerId]] : [probe.id, [probe.id]]),
  1,
  ...(/^(start|stime)/i.test(name) ? ['2099-03-05', '2099-03-05 08:00'] : ['2099-03-06', '2099-03-06 08:00']),
  '2025-03',
  '08:00',
  '2099-03-05_1_1',
  dictionaries.get('work_type')![0].dictCode,
  '[]',
  'a@b.example',
  `/files/${probe.callerId.slice(-32)}.pdf`,
  true,
]

const optionalFields = new Map<z.ZodType, boolean>()
function isOptional(field: z.ZodType) {
  const isKnownOptional = optionalFields.get(field) ?? field.safeParse(undefined).success
  optionalFields.set(field, isKnownOptional)
  return isKnownOptional
}

function fill(schema: z.core.$ZodType, name = ''): unknown {
  const { def } = (schema as z.core.$ZodTypes)._zod
  const fits = (value: unknown) => (schema as z.ZodType).safeParse(value).success
  const parts = (): unknown => {
    switch (def.type) {
      case 'object':
        return Object.fromEntries(
          Object.entries(def.shape)
            .filter(
              ([key, field]) =>
                probe.includesOptional || key in probe.choice || !isOptional(field as z.ZodType),
            )
            .map(([key, field]) => {
              if (probe.isForm) probe.form.set(field as z.ZodType, key)
              return [key, fill(field, key)]
            }),
        )
      case 'array': {
        const entry = fill(def.element, name)
        return [1, 2, 3].map(length => Array<unknown>(length).fill(entry)).find(fits)
      }
      case 'literal':
        for (const value of def.values) probe.choices.set(`${name} ${String(value)}`, { [name]: value })
        return name in probe.choice ? probe.choice[name] : def.values[0]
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
        return def.options.map(option => fill(option, name)).find(value => value && fits(value))
    }
  }
  const other = probe.references[name]
  if (other && fits(other)) {
    probe.hasId = true
    return other
  }
  const whole = parts()
  return whole !== undefined && fits(whole) ? whole : (values(name).find(fits) ?? whole)
}

const schemasWithOptional = new Map<z.ZodType, boolean>()
function hasOptional(schema: z.ZodType) {
  if (!schemasWithOptional.has(schema)) {
    const { includesOptional } = probe
    const [more, less] = [true, false].map(whole => {
      probe.includesOptional = whole
      return fill(schema)
    })
    probe.includesOptional = includesOptional
    schemasWithOptional.set(
      schema,
      schema.safeParse(less).success && JSON.stringify(more) !== JSON.stringify(less),
    )
  }
  return schemasWithOptional.get(schema)!
}

/** Routes that work without a session. Before you add one, think about what it reveals. */
const openRoutes = [
  'GET /api/captchaImage',
  'GET /api/getSmsCode',
  'GET /api/getSmsCodeNew',
  'GET /api/selectMoreCompany/:name',
  'POST /api/login',
  // Accepts visitors only.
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
  // Only exists on servers that no other machine can reach.
  'POST /api/development/notices',
  // Pictures and players send no token. The names of uploaded files can't be guessed.
  'ALL /files/:name/:shownName?',
  'GET /files/:name/:shownName?',
  'GET /oss/icon/*',
  'GET /oss/clooud/*',
  'GET /repository/article/*',
  'GET /jod/file/*',
  'GET /oss/banner/:name{[0-9]+\\.svg}',
  // Opened with a one-time code.
  'GET /webView/file',
  'GET /webView/workReport',
  'GET /webView/targetPlanLuckySheet',
  // Shows articles that are shared with the whole company, by an id that can't be guessed.
  'GET /publicDetails',
  // Shows the same page to everybody.
  'GET /webView/mailCode',
]

/** Routes that share data between companies on purpose. */
const sharedRoutes = [
  // Finds people of all companies by phone number or chat account.
  'GET /api/config/v1/searchUser',
  'GET /api/sys/user/v1/getUserByCode/:userCode',
  // Returns anybody's profile, since users can follow people of all companies.
  'POST /api/universityExpert/queryExpertUser',
]

/** Routes whose responses may depend on records that the caller can't read. */
const revealingRoutes = [
  // Explains why the user can't open a file.
  'GET /api/oss/auth/getAuth',
  // Colleagues may see each other's mail addresses, but not their mails.
  'GET /api/email/emailUser/liaisonCombo',
  // The order of the experts depends on their followers.
  'POST /api/universityExpert/queryExpertList',
  // Colleagues of a knowledge space's members see its categories, since they may read its articles.
  'GET /api/smarkSpace/spaceTypeTree/:id',
  // Refuses everybody but the group's owner, which shows that the notice exists.
  'DELETE /api/im/notice/:id',
]

/** Routes that may store the id of a record which the caller can't read. */
const uncheckedIdRoutes = [
  // Key items are private.
  'POST /api/marked/key/v1/add',
  // Phones choose the ids of new memos.
  'POST /api/office/meeting/addOrUpd',
]

/** Routes whose requests may name people of other companies. */
const foreignPeopleRoutes = [
  // Nobody is notified of a key item.
  'POST /api/marked/key/v1/add',
  // Users can follow people of all companies.
  'POST /api/universityExpert/concern',
]

/** Routes that may run twice, with the same result. */
const repeatableRoutes = [
  // Stores that the user has read the report.
  'GET /api/report-logic/report/v1/getInfo/:id',
]

/** Changes that readers may make to records which they can't change otherwise. */
const readersRoutes = [
  // The recipient turns a note into a work order.
  'PUT /api/todos/v1/flashNoteEdit',
  'PUT /api/workOrder/modifyToWorkOrder',
  // The assignee reports progress.
  'PUT /api/todos/v1/edit',
  // Participants take notes.
  'POST /api/office/meeting/addOrUpd',
  // The report shows who has read it.
  'GET /api/report-logic/report/v1/getInfo/:id',
  // Only affects the caller.
  'PUT /api/workOrder/markEmphasis/:id',
  'PUT /api/workOrder/deEmphasis/:id',
  // Participants start a meeting and record it.
  'POST /api/office/meeting/changeStatus',
  // Everybody may take customers from the public pool.
  'GET /api/customer/v1/publicPoolCollection/:id',
  // The work of a leaver is passed on.
  'DELETE /api/sys/monitor/v1/online/logoutAndDel',
]

// The clock stands still: jobs that become due would look like changes by a request.
const start = Date.now()
const testServer = await openCompany({ now: () => start })
const { as, app, services } = testServer
const { access, db, people } = services
const testedCompanyId = people.companies.find({ where: { companyCode: 'CG' } })!.id

/** `ROUTES=/loan` limits the tests to one domain. */
const routes = [...new Set(app.routes.map(({ method, path }) => `${method} ${path}`))].filter(
  route => !/^ALL .*\*$/.test(route) && route.includes(process.env.ROUTES ?? ''),
)
// Deleting an account passes its records on, so it comes last.
routes.sort((one, other) => Number(one.includes('logoutAndDel')) - Number(other.includes('logoutAndDel')))

async function call(route: string, token: string, id = '1', { request } = app, key = newId()) {
  probe.key = key
  const [method, path] = route.split(' ')
  const url = path.replace(':date', '2025-03-05').replace(/:\w+(\{[^}]*\})?\??|\*/g, id)
  const headers = { Authorization: token, [idempotencyHeader]: key }
  return (await request(url, { method, headers })).text()
}

it('lets requests without a session reach the open routes only', async () => {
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

const isId = (value: unknown) => /^\d{38}$/.test(String(value))

/** Logs which records were changed, deleted, added or named in a new one, and which responses were stored. */
db.exec(`create temp table changed (id text, kind text, isNew integer);
  create temp trigger after_change after update on main.records when old.data <> new.data
    begin insert into changed values (old.id, old.kind, 0); end;
  create temp trigger after_insert after insert on main.records
    begin
      insert into changed select value, new.kind, 1 from json_each(new.data) where key glob '*Id';
      insert into changed values (new.id, new.kind, 1);
    end;
  create temp trigger after_answer after insert on main.answers
    begin insert into changed values (new.request, 'answer', 1); end;
  create temp trigger after_removal after delete on main.records
    begin insert into changed values (old.id, old.kind, 0); end;`)
const takeChanged = () =>
  db.prepare('delete from changed returning *').all() as { id: string; kind: string; isNew: 0 | 1 }[]
const countChanges = () => (db.prepare('select total_changes() as count').get() as { count: number }).count

const recordKinds = () =>
  (
    db.prepare("select name from sqlite_master where type = 'table' and name glob '* list'").all() as {
      name: string
    }[]
  ).map(({ name }) => name.slice(0, -' list'.length))
const rows = (ids?: string[]) =>
  db
    .prepare(`select * from records ${ids ? 'where id in (select value from json_each(?))' : ''} order by id`)
    .all(...(ids ? [JSON.stringify(ids)] : [])) as Row[]

/** Kinds of records that a company's visitors may read. */
const visitorKinds = ['company', 'text-template', 'approval-template', 'question-form', 'clock-in-place']
/** Kinds of records that all colleagues may read. */
const colleagueKinds = [...visitorKinds, 'department', 'account', 'person', 'article-type']

/** Adds a private record of each kind that the sample company lacks. */
async function fillGaps() {
  const { token, get, post, put, upload } = as('linxm')
  const headers = { Authorization: token }
  await post('/marked/key/v1/add', { content: '下季度的加薪名单', source: 4 })
  const file = { fileNickName: '未公开的并购协议.pdf', fileShowName: '未公开的并购协议.pdf', fileType: 'pdf' }
  await post('/system/list/addFile', { ...file, filePath: 'files/abc.pdf' })
  await upload('/system/list', new File(['工资'], '工资表.txt'), { listType: '1' })
  const [{ workOrderDetailId: businessId }] = (await get('/workOrder/queryWorkOrderDetailList')).data.list
  await post('/comment/v1/reply', { businessId, content: '只有参与的人知道' })
  await put('/order/orderInfoAddOrUpd', {
    isStorageStatus: 1,
    orderName: '还没谈好的订单',
    orderDetailList: [],
  })
  await post('/universityExpert/expertUserEdit', { introduction: '带过三个团队', assistantUserId: '' })
  await post(`/businessCircle/addCollect/${rows().find(({ kind }) => kind === 'circle-post')!.id}`)
  const { userCode } = people.byUserName('linxm')
  const groupId = services.chat.groups.list(userCode)[0].groupID
  await post('/im/notice', { groupId, groupNotice: '周五不加班' })
  const [{ botId }] = (await get('/cozeAgents/myBotsList')).data
  for (const [path, form] of [
    ['chat', { botId, content: '谁要涨工资' }],
    ['buildResult', { groupId, type: 4 }],
  ] as const) {
    const body = JSON.stringify(form)
    const answer = await app.request(`/api/cozeAgents/${path}`, { method: 'POST', headers, body })
    await answer.text()
  }
}

await fillGaps()

/** Kinds of records that belong to no company, or that only older databases have. */
const kindsWithoutCompany = ['company', 'person', 'parcel', 'sensitive-word', 'registrationRequest', 'todo']
// Records that all companies share count as records of their author's company.
const companyOf = ({ company, owner }: Row) => company || people.accounts.get(owner)?.companyId

it('has a record of each kind to test with', () => {
  const known = new Set(rows().flatMap(row => (companyOf(row) === testedCompanyId ? row.kind : [])))
  expect(
    recordKinds().filter(kind => !known.has(kind) && !kindsWithoutCompany.includes(kind)),
    'The next tests need a record of each kind: add one to the sample company in `companyMigrations`, or in `fillGaps`',
  ).toEqual([])
})

/** Kinds of records without comments, key items and files. */
const kindsWithoutExtras = [
  'ai-exchange',
  'ai-summary',
  'ai-talk',
  'article-revision',
  'clocked-day',
  'cloud-transfer',
  'expert-profile',
  'group-notice',
  'knowledge-space',
  'mail-account',
  'mail-contacts',
  'question-result',
  'work-order',
  'work-plan',
]

it('knows who may read each kind of record', () => {
  // Likes, views and follows can be read with the record that they belong to.
  const owned = rows().filter(({ owner, data }) => people.accounts.get(owner) && !JSON.parse(data).subject)
  const known = new Set(
    owned.filter(({ id, owner }) => access.canRead(id, people.user(owner)!)).map(({ kind }) => kind),
  )
  expect(
    [...new Set(owned.map(({ kind }) => kind))].filter(kind => !known.has(kind)).sort(),
    'Add permissions with `access.add`, or add the kind here if it has neither comments nor files',
  ).toEqual(kindsWithoutExtras)
})

it('hides the records of a company from the administrator of another one', () => {
  const administrator = people.byUserName('xuhc')
  const open = rows().filter(
    row => companyOf(row) === testedCompanyId && access.canRead(row.id, administrator),
  )
  expect(
    [...new Set(open.map(({ kind }) => kind))].sort(),
    'Let `read` of `access.add` check the company too, or list the kind here if all companies may read it',
  ).toEqual(['article', 'circle-post', 'comment'])
})

/** Kinds of records on which too much depends to delete them. */
const essentialKinds = ['company', 'department', 'account', 'person']

/** Returns a copy of the company without these records. Those of `essentialKinds` only lose their names. */
async function companyWithout(hidden: Row[]) {
  const dataFolder = mkdtempSync(join(tmpdir(), 'data-'))
  const file = join(dataFolder, 'company.db')
  db.exec(`vacuum into '${file}'`)
  const copy = new Database(file)
  const [renamed, removed] = [true, false].map(isKept =>
    hidden.filter(({ kind }) => essentialKinds.includes(kind) === isKept),
  )
  const rename = copy.prepare('update records set data = ? where id = ?')
  for (const { id, data } of renamed) rename.run(data.replace(/\p{Script=Han}/gu, '某'), id)
  for (const place of ['records where id', 'involved_people where record'])
    copy
      .prepare(`delete from ${place} in (select value from json_each(?))`)
      .run(JSON.stringify(removed.map(({ id }) => id)))
  // The server rebuilds missing tables for lists.
  for (const kind of recordKinds()) copy.exec(`drop table "${kind} list"`)
  copy.close()
  const services = openServices({ settings: { ...settings, dataFolder }, now: () => start })
  return { services, ...(await createApp(services)) }
}

/**
 * Returns the fields of a record that refer to others, such as its customer and its people. `stranger` replaces the
 * people.
 */
function referencesIn({ data }: Row, stranger?: string) {
  const others = Object.entries(JSON.parse(data) as object).flatMap(([name, value]) => {
    const ids = [value].flat()
    if (!ids.length || !ids.every(isId)) return []
    if (!stranger || !people.accounts.get(ids[0])) return [[name, value]]
    return [[name, Array.isArray(value) ? [stranger] : stranger]]
  })
  return Object.fromEntries(others) as Record<string, unknown>
}

type Form = Pick<typeof probe, 'includesOptional' | 'choice'>

/** Returns a function that sends requests about a record, as the given user. */
function requestsTo(
  { services, app }: Pick<typeof testServer, 'services' | 'app'>,
  callerId: string,
  stranger?: string,
) {
  const { people, sessions, jobQueue } = services
  let token = ''
  return async (route: string, record: Row, form: Form, key?: string) => {
    // Some routes end the session or delete the account.
    if (people.accounts.get(callerId)!.gone) people.accounts.change(callerId, { gone: undefined })
    if (!sessions.userIdOf(token)) token = sessions.start(callerId)
    takeChanged()
    Object.assign(probe, {
      id: record.id,
      references: referencesIn(record, stranger),
      callerId: stranger ?? callerId,
      ...form,
    })
    const answer = await call(route, token, record.id, app, key)
    Object.assign(probe, { id: '', isForm: false })
    await jobQueue.settle()
    const [page] = /\/webView\/[^"]+/.exec(answer) ?? []
    return page ? answer + (await (await app.request(page)).text()) : answer
  }
}

interface Call {
  route: string
  record: Row
  form: Form
  answer: string
  changed: ReturnType<typeof takeChanged>
  hasChanges: boolean
}

/** Removes what is new each time: ids, codes and names of files. */
const withoutRandomParts = (answer: string) => answer.replace(/[\w-]{20,}/g, '…')
const isRefusal = (answer: string) => answer.includes('"code":1001')

/** Routes that have changed something without storing the response for a retry. */
const changesWithoutResponse = new Set<string>()

/** Fields of forms that have changed records. */
const savedFields = new Map<z.ZodType, string>()

/**
 * Calls each route with a record of each kind, and with more records of a kind if its response differs from all
 * others. With a `stranger`, forms name that person.
 */
async function callRoutes(
  callerId: string,
  records: Row[],
  judge: (asked: Call) => unknown,
  stranger?: string,
) {
  const send = requestsTo(testServer, callerId, stranger)
  // Likes, views and follows have ids that no route accepts.
  const askable = records.filter(({ id }) => isId(id))
  const samples = [...new Map(askable.map(row => [row.kind, row])).values()].flatMap(row => {
    const [part] = new RegExp(`${row.id}-\\w+`).exec(row.data) ?? []
    return part ? [row, { ...row, id: part, kind: `${row.kind} part` }] : row
  })
  for (const route of routes.filter(route => ![...openRoutes, ...sharedRoutes].includes(route))) {
    const ask = async (record: Row, form: Form) => {
      const before = countChanges()
      probe.hasId = /[:*]/.test(route)
      const answer = await send(route, record, form)
      const { hasId } = probe
      const hasChanges = countChanges() > before
      const changed = takeChanged()
      if (changed.length && !changed.some(({ kind }) => kind === 'answer')) changesWithoutResponse.add(route)
      for (const [field, name] of probe.form) {
        probe.fields.set(field, name)
        if (changed.some(({ kind }) => kind !== 'answer')) savedFields.set(field, name)
      }
      probe.form.clear()
      await judge({ route, record, form, answer, changed, hasChanges })
      return { answer: withoutRandomParts(answer), hasId }
    }
    probe.hasOptionalFields = false
    probe.choices.clear()
    let namesRecord = false
    for (const form of [true, false].map(includesOptional => ({ includesOptional, choice: {} }))) {
      if (!form.includesOptional && !probe.hasOptionalFields) break
      const kindsOf = new Map<string, string[]>()
      for (const sample of samples) {
        const { answer, hasId } = await ask(sample, form)
        namesRecord = hasId
        // Without an id, the response is the same for all samples.
        if (!hasId) break
        kindsOf.set(answer, [...(kindsOf.get(answer) ?? []), sample.kind])
      }
      for (const [kind, ...others] of kindsOf.values())
        if (kindsOf.size > 1 && !others.length)
          for (const record of records.filter(row => row.kind === kind).slice(0, 5)) await ask(record, form)
    }
    if (!namesRecord)
      for (const choice of [...probe.choices.values()])
        await ask(samples[0], { includesOptional: false, choice })
  }
}

it.each([
  ['another company', 'songjn'],
  ['the same company', 'hejs'],
  ['the visitors', 'lusq'],
])('responds to somebody of %s as if records that they may not read did not exist', async (_, userName) => {
  const caller = people.accounts.find({ where: { userName } })!
  const user = people.user(caller.id)!
  const isColleague = (row: Row) => row.company === caller.companyId || !row.company
  const shared = caller.visitor ? visitorKinds : colleagueKinds
  const isReadable = (row: Row) =>
    [row.owner, row.id].includes(caller.id) ||
    row.id === caller.sharedBy ||
    (isColleague(row) && shared.includes(row.kind)) ||
    access.canRead(row.id, user) ||
    // Likes, views and follows can be read with the record that they belong to.
    access.canRead(JSON.parse(row.data).subject?.split(' ').at(-1) ?? '', user)
  const all = rows()
  const readable = new Set(all.filter(isReadable))
  // People who may read a record also see its author, so authors' accounts don't count as unreadable.
  const authors = new Set([...readable].map(({ owner }) => owner))
  const unreadable = all.filter(
    row => companyOf(row) === testedCompanyId && !readable.has(row) && !authors.has(row.id),
  )
  const unreadableIds = new Set(unreadable.map(({ id }) => id))

  const otherServer = await companyWithout(unreadable)
  const sendToCopy = requestsTo(otherServer, caller.id)
  const faults = new Map<string, string>()
  const compare = (what: string, here: string, there: string) => {
    const start = [...here].findIndex((character, index) => character !== there[index])
    const [one, two] = [here, there].map(text => text.slice(Math.max(0, start - 20), start + 60))
    if (here !== there) faults.set(what, `“${one}”, without what is closed to them “${two}”`)
  }
  for (const kind of searchedKinds) {
    const [here, there] = await Promise.all(
      [services, otherServer.services].map(({ search }) => search.find(kind, user, [kind])),
    )
    compare(`\`search.add('${kind}', …)\` finds more`, JSON.stringify(here), JSON.stringify(there))
  }
  const compared = new Set<string>()
  const refusals = new Set<string>()
  await callRoutes(caller.id, unreadable, async ({ route, record, form, answer, changed, hasChanges }) => {
    for (const { id, kind, isNew } of changed)
      if (unreadableIds.has(id) && !(isNew && uncheckedIdRoutes.includes(route)))
        faults.set(`${route} ${isNew ? 'adds' : 'changes'} a ${kind}`, 'which is not theirs')
    if (form.includesOptional && answer.includes('"field":'))
      faults.set(`${route} gets no valid form`, answer)
    if (answer.includes('服务器异常')) faults.set(`${route} breaks`, `on a ${record.kind}`)
    const text = withoutRandomParts(answer)
    if (revealingRoutes.includes(route) || (!hasChanges && compared.has(route + text))) return
    compared.add(route + text)
    const there = withoutRandomParts(await sendToCopy(route, record, form))
    if (isRefusal(there)) refusals.add(there)
    if (!isRefusal(there) || !refusals.has(text)) compare(`${route} tells of a ${record.kind}`, text, there)
  })
  expect(
    Object.fromEntries(faults),
    'Check permissions in these routes, or let `read` of `access.add` allow the caller to read the record',
  ).toEqual({})
})

it('lets people who may only read a record change nothing of it', async () => {
  const caller = people.accounts.find({ where: { userName: 'chenyn' } })!
  const user = people.user(caller.id)!
  const others = rows().filter(
    row =>
      companyOf(row) === testedCompanyId &&
      ![row.id, row.owner].includes(caller.id) &&
      (access.canRead(row.id, user) || colleagueKinds.includes(row.kind)) &&
      !access.canChange(row.id, user),
  )
  const ids = new Set(others.map(({ id }) => id))
  const faults = new Set<string>()
  await callRoutes(caller.id, others, ({ route, changed }) => {
    for (const { id, kind, isNew } of changed)
      if (ids.has(id) && !isNew && !readersRoutes.includes(route)) faults.add(`${route} changes a ${kind}`)
  })
  expect(
    [...faults],
    'Refuse the change, or allow it with `change` of `access.add`. If all readers may make it, add the route to `readersRoutes`',
  ).toEqual([])
})

it('adds nobody of another company to a record', async () => {
  const stranger = people.byUserName('songjn').userId
  const lin = people.byUserName('linxm')
  const own = rows().filter(
    row => access.canRead(row.id, lin) && JSON.stringify(referencesIn(row, stranger)).includes(stranger),
  )
  const faults = new Set<string>()
  await callRoutes(
    lin.userId,
    own,
    ({ route, changed }) => {
      const written = rows(changed.map(({ id }) => id))
      for (const { kind, data } of written)
        if (data.includes(stranger) && !foreignPeopleRoutes.includes(route))
          faults.add(`${route} puts them into a ${kind}`)
    },
    stranger,
  )
  expect([...faults], 'Call `people.checkColleagues` in these routes').toEqual([])
})

const wholeFile =
  'It reads what the tests before it have gathered of forms: run the whole file, with `ROUTES` that take some'

it('stores the response to each change for a retry', () => {
  expect(probe.fields.size, wholeFile).toBeGreaterThan(0)
  const faults = [...changesWithoutResponse].filter(route => !repeatableRoutes.includes(route))
  expect(faults, 'Use `change` in these routes, which stores the response for retries').toEqual([])
})

/** Fields that users don't fill in, and fields of searches. */
const unlabelledFields =
  /^(id|uid|attendancePoint|device|groupID|to|sdp|fileNickName|fileType|message|sourceInfo|recievers|typeName|expertName|timeoutTime|extendAmountLabel|signed(Start|End)Time)$/

const foreignFile = 'https://elsewhere.example/a.png'
const foreignFiles = [{ name: 'a.png', url: foreignFile }]

it('has a label for each field that may be invalid, and only accepts files of this server', () => {
  expect(probe.fields.size, wholeFile).toBeGreaterThan(0)
  const fits = (field: z.ZodType, ...values: unknown[]) =>
    values.some(value => field.safeParse(value).success)
  const nameless = new Set<string>()
  const open = new Set<string>()
  for (const [field, name] of probe.fields) {
    const isText = fits(field, '保管人'.repeat(30)) && !fits(field, '保'.repeat(1_000_000))
    const isTime = fits(field, '2099-03-05', '2099-03-05 08:00') && !fits(field, '保')
    if ((isText || isTime) && !unlabelledFields.test(name) && !fieldNames[name]) nameless.add(name)
    if (/^(files?|url|accessory|annex|appendix|attachment|document|voucher)$/i.test(name))
      if (fits(field, foreignFile, foreignFiles, JSON.stringify(foreignFiles))) open.add(name)
  }
  expect(
    [...open],
    'Use `files`, `attachments` or `paths` of `server/http/fields.ts` for these fields',
  ).toEqual([])
  const endless = '保'.repeat(3_000_000)
  const unlimited = [...savedFields].flatMap(([field, name]) =>
    field.safeParse(endless).data === endless ? name : [],
  )
  expect(
    unlimited,
    'Limit the length of these fields with `text` or `requiredText` of `server/http/fields.ts`',
  ).toEqual([])
  expect([...nameless], 'Add labels for these fields to `server/http/fieldNames.ts`').toEqual([])
})

it('adds no second record when a form is edited and submitted again after a lost response', async () => {
  const lin = people.byUserName('linxm')
  const own = rows().filter(row => access.canRead(row.id, lin))
  const askAgain = requestsTo(testServer, lin.userId)
  // Each change of an article also adds a revision.
  const count = () => rows().filter(({ kind }) => kind !== 'article-revision').length
  const faults = new Set<string>()
  await callRoutes(lin.userId, own, async ({ route, record, form, changed }) => {
    if (!changed.some(({ isNew, kind }) => isNew && kind !== 'answer')) return
    const before = count()
    await askAgain(route, record, form, `${probe.key};changed;1`)
    if (count() > before) faults.add(route)
  })
  expect([...faults], 'Pass `onResubmit` to `change` in these routes, or the form is saved twice').toEqual([])
})
