import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { HonoRequest } from 'hono/request'
import Database from 'libsql'
import { expect, it, vi } from 'vitest'
import type { z } from 'zod'
import { searchedKinds } from './ai/sources'
import { createCompany } from './app'
import { dictionaries } from './dictionaries/entries'
import { newId } from './records'
import { markHeader } from './repeats'
import { fieldNames } from './fieldNames'
import { openServices } from './services'
import { settings } from './settings'
import { openCompany } from './testing'

/**
 * What requests ask about now: `fill` makes each route's body and query of its schema, with this id in every place
 * that takes one. With `whole` it fills in also what may be left out.
 */
const asked = vi.hoisted(() => ({
  id: '',
  mark: '',
  /** What the record with this id says of others: forms name them together. */
  others: {} as Record<string, unknown>,
  caller: '',
  whole: false,
  /** Such a value as one of `choices`, which then is in the form. */
  choice: {} as Record<string, unknown>,
  /** What the route's form lets people choose from: kinds, states, scopes. */
  choices: new Map<string, Record<string, unknown>>(),
  /** The fields of all forms so far. */
  fields: new Map<z.ZodType, string>(),
  /** Those of this request. */
  form: new Map<z.ZodType, string>(),
  isForm: false,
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
    body: async (c, schema) => {
      asked.isForm = true
      return asked.id ? filled(c, schema) : answers.body(c, schema)
    },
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
const forPeople = /createId|principal|carbon|recipient|reciever|sender|approver|people|user/i

/** What fields take, the most telling first. A form that none of them fits gets its line here. */
const values = (name: string) => [
  // The first page, as long as it comes by itself.
  ...(/^page/.test(name) ? [undefined] : []),
  ...(forPeople.test(name) ? [asked.caller, [asked.caller]] : [asked.id, [asked.id]]),
  1,
  ...(/^(start|stime)/i.test(name) ? ['2099-03-05', '2099-03-05 08:00'] : ['2099-03-06', '2099-03-06 08:00']),
  '2025-03',
  '08:00',
  '2099-03-05_1_1',
  dictionaries.get('work_type')![0].dictCode,
  '[]',
  'a@b.example',
  `/files/${asked.caller.slice(-32)}.pdf`,
  true,
]

const optional = new Map<z.ZodType, boolean>()
function isOptional(field: z.ZodType) {
  const known = optional.get(field) ?? field.safeParse(undefined).success
  optional.set(field, known)
  return known
}

function fill(schema: z.core.$ZodType, name = ''): unknown {
  const { def } = (schema as z.core.$ZodTypes)._zod
  const fits = (value: unknown) => (schema as z.ZodType).safeParse(value).success
  const parts = (): unknown => {
    switch (def.type) {
      case 'object':
        return Object.fromEntries(
          Object.entries(def.shape)
            .filter(([key, field]) => asked.whole || key in asked.choice || !isOptional(field as z.ZodType))
            .map(([key, field]) => {
              if (asked.isForm) asked.form.set(field as z.ZodType, key)
              return [key, fill(field, key)]
            }),
        )
      case 'array': {
        const entry = fill(def.element, name)
        return [1, 2, 3].map(length => Array<unknown>(length).fill(entry)).find(fits)
      }
      case 'literal':
        for (const value of def.values) asked.choices.set(`${name} ${String(value)}`, { [name]: value })
        return name in asked.choice ? asked.choice[name] : def.values[0]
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
  const other = asked.others[name]
  if (other && fits(other)) {
    asked.hasId = true
    return other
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

/** What tells more where there are records that its caller may not read. */
const tellingRoutes = [
  // Says why somebody can't open a file.
  'GET /api/oss/auth/getAuth',
  // Colleagues learn each other's mail addresses, not what lies in the boxes.
  'GET /api/email/emailUser/liaisonCombo',
  // Has those first whom most people follow.
  'POST /api/universityExpert/queryExpertList',
  // Colleagues of a space's members may read single articles of it, and keep those of who has left.
  'GET /api/smarkSpace/spaceTypeTree/:id',
  // Says that only the group's owner can.
  'DELETE /api/im/notice/:id',
]

/** What stands in a new record without a look at what has that id. */
const givenIds = [
  // People note for themselves what they like.
  'POST /api/marked/key/v1/add',
  // Phones have ids of their own.
  'POST /api/office/meeting/addOrUpd',
]

/** What people may name others in who work elsewhere. */
const strangersRoutes = [
  // Nobody in it hears of a note.
  'POST /api/marked/key/v1/add',
  // Experts write for all companies.
  'POST /api/universityExpert/concern',
]

/** What does the same when it comes again. */
const unkeptRoutes = [
  // Notes who has read it.
  'GET /api/report-logic/report/v1/getInfo/:id',
]

/** What people do with records that they can't change otherwise. */
const readersRoutes = [
  // Whoever a note is for makes a work order of it.
  'PUT /api/todos/v1/flashNoteEdit',
  'PUT /api/workOrder/modifyToWorkOrder',
  // Whoever does the work says how far it is.
  'PUT /api/todos/v1/edit',
  // Whoever takes part writes down what was said.
  'POST /api/office/meeting/addOrUpd',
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
const here = await openCompany({ now: () => start })
const { as, company, services } = here
const { access, db, people } = services
const visited = people.companies.find({ where: { companyCode: 'CG' } })!.id

/** With `ROUTES=/loan` it asks those of one domain. */
const routes = [...new Set(company.routes.map(({ method, path }) => `${method} ${path}`))].filter(
  route => !/^ALL .*\*$/.test(route) && route.includes(process.env.ROUTES ?? ''),
)
// Whoever leaves gives their records away: that comes last.
routes.sort((one, other) => Number(one.includes('logoutAndDel')) - Number(other.includes('logoutAndDel')))

async function call(route: string, token: string, id = '1', { request } = company, mark = newId()) {
  asked.mark = mark
  const [method, path] = route.split(' ')
  const url = path.replace(':date', '2025-03-05').replace(/:\w+(\{[^}]*\})?\??|\*/g, id)
  const headers = { Authorization: token, [markHeader]: mark }
  return (await request(url, { method, headers })).text()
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

const isId = (value: unknown) => /^\d{38}$/.test(String(value))

/** Which records have changed since it was last asked, are new or stand in a new one, and which answers were kept. */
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

/** Those that the server knows. */
const kinds = () =>
  (
    db.prepare("select name from sqlite_master where type = 'table' and name glob '* list'").all() as {
      name: string
    }[]
  ).map(({ name }) => name.slice(0, -' list'.length))
const rows = (ids?: string[]) =>
  db
    .prepare(`select * from records ${ids ? 'where id in (select value from json_each(?))' : ''} order by id`)
    .all(...(ids ? [JSON.stringify(ids)] : [])) as Row[]

/** What a company shows its visitors too. */
const visitorsShare = ['company', 'text-template', 'approval-template', 'question-form', 'clock-in-place']
/** What everyone in a company may see of each other. */
const colleaguesShare = [...visitorsShare, 'department', 'account', 'person', 'article-type']

/** Something of each kind that the sample companies have none of, by someone who keeps it to themselves. */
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
  const { userCode } = people.called('linxm')
  const groupId = services.chat.groups.list(userCode)[0].groupID
  await post('/im/notice', { groupId, groupNotice: '周五不加班' })
  const [{ botId }] = (await get('/cozeAgents/myBotsList')).data
  for (const [path, form] of [
    ['chat', { botId, content: '谁要涨工资' }],
    ['buildResult', { groupId, type: 4 }],
  ] as const) {
    const body = JSON.stringify(form)
    const answer = await company.request(`/api/cozeAgents/${path}`, { method: 'POST', headers, body })
    await answer.text()
  }
}

await fillGaps()

/** What belongs to no company, and what only earlier versions have made. */
const ofNoCompany = ['company', 'person', 'parcel', 'sensitive-word', 'registrationRequest', 'todo']
// What all companies see in one list belongs to none, but its author to one.
const companyOf = ({ company, owner }: Row) => company || people.accounts.get(owner)?.companyId

it('has a record of each kind to ask for', () => {
  const known = new Set(rows().flatMap(row => (companyOf(row) === visited ? row.kind : [])))
  expect(
    kinds().filter(kind => !known.has(kind) && !ofNoCompany.includes(kind)),
    'Nobody hears whether routes show these to others: give the sample company some, in `companySteps`, or `fillGaps`',
  ).toEqual([])
})

/** On these hang no comments, key items or files. */
const bare = [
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
  // Likes and the like are shown with their subject.
  const owned = rows().filter(({ owner, data }) => people.accounts.get(owner) && !JSON.parse(data).subject)
  const known = new Set(
    owned.filter(({ id, owner }) => access.canRead(id, people.user(owner)!)).map(({ kind }) => kind),
  )
  expect(
    [...new Set(owned.map(({ kind }) => kind))].filter(kind => !known.has(kind)).sort(),
    'Say it with `access.add`, or that nothing hangs on them: neither comments nor files',
  ).toEqual(bare)
})

it('hides the records of a company from the administrator of another one', () => {
  const administrator = people.called('xuhc')
  const open = rows().filter(row => companyOf(row) === visited && access.canRead(row.id, administrator))
  expect(
    [...new Set(open.map(({ kind }) => kind))].sort(),
    'Let `read` of `access.add` check the company too, or list the kind here if all companies may read it',
  ).toEqual(['article', 'circle-post', 'comment'])
})

/** What too much hangs on to go without it. */
const everywhere = ['company', 'department', 'account', 'person']

/** The same company without these records. Of its people among them it has no names. */
async function companyWithout(closed: Row[]) {
  const data = mkdtempSync(join(tmpdir(), 'data-'))
  const file = join(data, 'company.db')
  db.exec(`vacuum into '${file}'`)
  const copy = new Database(file)
  const [nameless, gone] = [true, false].map(isKept =>
    closed.filter(({ kind }) => everywhere.includes(kind) === isKept),
  )
  const rename = copy.prepare('update records set data = ? where id = ?')
  for (const { id, data } of nameless) rename.run(data.replace(/\p{Script=Han}/gu, '某'), id)
  for (const place of ['records where id', 'involved_people where record'])
    copy
      .prepare(`delete from ${place} in (select value from json_each(?))`)
      .run(JSON.stringify(gone.map(({ id }) => id)))
  // Lists that are missing are made anew.
  for (const kind of kinds()) copy.exec(`drop table "${kind} list"`)
  copy.close()
  const services = openServices({ settings: { ...settings, data }, now: () => start })
  return { services, ...(await createCompany(services)) }
}

/** What a record says of others: its customer, its people. In place of these stands a stranger, if there is one. */
function othersIn({ data }: Row, stranger?: string) {
  const others = Object.entries(JSON.parse(data) as object).flatMap(([name, value]) => {
    const ids = [value].flat()
    if (!ids.length || !ids.every(isId)) return []
    if (!stranger || !people.accounts.get(ids[0])) return [[name, value]]
    return [[name, Array.isArray(value) ? [stranger] : stranger]]
  })
  return Object.fromEntries(others) as Record<string, unknown>
}

type Form = Pick<typeof asked, 'whole' | 'choice'>

/** Asks a company's routes about records, in someone's name. */
function askerIn(
  { services, company }: Pick<typeof here, 'services' | 'company'>,
  caller: string,
  stranger?: string,
) {
  const { people, sessions, agenda } = services
  let token = ''
  return async (route: string, record: Row, form: Form, mark?: string) => {
    // Some routes end the session or the account.
    if (people.accounts.get(caller)!.gone) people.accounts.change(caller, { gone: undefined })
    if (!sessions.userOf(token)) token = sessions.start(caller)
    takeChanged()
    Object.assign(asked, {
      id: record.id,
      others: othersIn(record, stranger),
      caller: stranger ?? caller,
      ...form,
    })
    const answer = await call(route, token, record.id, company, mark)
    Object.assign(asked, { id: '', isForm: false })
    await agenda.settle()
    const [page] = /\/webView\/[^"]+/.exec(answer) ?? []
    return page ? answer + (await (await company.request(page)).text()) : answer
  }
}

interface Asked {
  route: string
  record: Row
  form: Form
  answer: string
  changed: ReturnType<typeof takeChanged>
  /** Of anything in the database. */
  changes: boolean
}

/** Without what is new each time: ids, codes and names of files. */
const lasting = (answer: string) => answer.replace(/[\w-]{20,}/g, '…')
const isRefusal = (answer: string) => answer.includes('"code":1001')

/** What has changed something, but kept no answer for a phone that did not get it. */
const unkept = new Set<string>()

/** The fields of forms that have changed records. */
const written = new Map<z.ZodType, string>()

/**
 * Asks every route about one record of each kind, and about more of those that it knows. With a `stranger` it has
 * forms name that one.
 */
async function askAll(caller: string, records: Row[], judge: (asked: Asked) => unknown, stranger?: string) {
  const askHere = askerIn(here, caller, stranger)
  // Likes and the like are called after what they belong to: no route takes their ids.
  const askable = records.filter(({ id }) => isId(id))
  const samples = [...new Map(askable.map(row => [row.kind, row])).values()].flatMap(row => {
    const [part] = new RegExp(`${row.id}-\\w+`).exec(row.data) ?? []
    return part ? [row, { ...row, id: part, kind: `${row.kind} part` }] : row
  })
  for (const route of routes.filter(route => ![...openRoutes, ...sharedRoutes].includes(route))) {
    const ask = async (record: Row, form: Form) => {
      const before = countChanges()
      asked.hasId = /[:*]/.test(route)
      const answer = await askHere(route, record, form)
      const { hasId } = asked
      const changes = countChanges() > before
      const changed = takeChanged()
      if (changed.length && !changed.some(({ kind }) => kind === 'answer')) unkept.add(route)
      for (const [field, name] of asked.form) {
        asked.fields.set(field, name)
        if (changed.some(({ kind }) => kind !== 'answer')) written.set(field, name)
      }
      asked.form.clear()
      await judge({ route, record, form, answer, changed, changes })
      return { answer: lasting(answer), hasId }
    }
    asked.hasMore = false
    asked.choices.clear()
    let isAboutOne = false
    for (const form of [true, false].map(whole => ({ whole, choice: {} }))) {
      if (!form.whole && !asked.hasMore) break
      const kindsOf = new Map<string, string[]>()
      for (const sample of samples) {
        const { answer, hasId } = await ask(sample, form)
        isAboutOne = hasId
        // A route that takes no id gets the same with every sample.
        if (!hasId) break
        kindsOf.set(answer, [...(kindsOf.get(answer) ?? []), sample.kind])
      }
      for (const [kind, ...others] of kindsOf.values())
        if (kindsOf.size > 1 && !others.length)
          for (const record of records.filter(row => row.kind === kind).slice(0, 5)) await ask(record, form)
    }
    if (!isAboutOne)
      for (const choice of [...asked.choices.values()]) await ask(samples[0], { whole: false, choice })
  }
}

it.each([
  ['another company', 'songjn'],
  ['the same company', 'hejs'],
  ['the visitors', 'lusq'],
])('answers someone of %s as if there were nothing that is not theirs', async (_, userName) => {
  const caller = people.accounts.find({ where: { userName } })!
  const user = people.user(caller.id)!
  const isColleague = (row: Row) => row.company === caller.companyId || !row.company
  const shared = caller.visitor ? visitorsShare : colleaguesShare
  const isReadable = (row: Row) =>
    [row.owner, row.id].includes(caller.id) ||
    row.id === caller.sharedBy ||
    (isColleague(row) && shared.includes(row.kind)) ||
    access.canRead(row.id, user) ||
    // Who has read or likes something is shown with it.
    access.canRead(JSON.parse(row.data).subject?.split(' ').at(-1) ?? '', user)
  const all = rows()
  const readable = new Set(all.filter(isReadable))
  // So are authors.
  const authors = new Set([...readable].map(({ owner }) => owner))
  const closed = all.filter(row => companyOf(row) === visited && !readable.has(row) && !authors.has(row.id))
  const closedIds = new Set(closed.map(({ id }) => id))

  const other = await companyWithout(closed)
  const askThere = askerIn(other, caller.id)
  const faults = new Map<string, string>()
  const compare = (what: string, here: string, there: string) => {
    const start = [...here].findIndex((character, index) => character !== there[index])
    const [one, two] = [here, there].map(text => text.slice(Math.max(0, start - 20), start + 60))
    if (here !== there) faults.set(what, `“${one}”, without what is closed to them “${two}”`)
  }
  for (const kind of searchedKinds) {
    const [here, there] = await Promise.all(
      [services, other.services].map(({ search }) => search.find(kind, user, [kind])),
    )
    compare(`\`search.add('${kind}', …)\` finds more`, JSON.stringify(here), JSON.stringify(there))
  }
  const compared = new Set<string>()
  const refusals = new Set<string>()
  await askAll(caller.id, closed, async ({ route, record, form, answer, changed, changes }) => {
    for (const { id, kind, isNew } of changed)
      if (closedIds.has(id) && !(isNew && givenIds.includes(route)))
        faults.set(`${route} ${isNew ? 'adds' : 'changes'} a ${kind}`, 'which is not theirs')
    if (form.whole && answer.includes('"field":')) faults.set(`${route} gets no valid form`, answer)
    if (answer.includes('服务器异常')) faults.set(`${route} breaks`, `on a ${record.kind}`)
    const text = lasting(answer)
    if (tellingRoutes.includes(route) || (!changes && compared.has(route + text))) return
    compared.add(route + text)
    const there = lasting(await askThere(route, record, form))
    if (isRefusal(there)) refusals.add(there)
    if (!isRefusal(there) || !refusals.has(text)) compare(`${route} tells of a ${record.kind}`, text, there)
  })
  expect(
    Object.fromEntries(faults),
    'These need a check of rights, or `access.add` does not say that the caller may read it',
  ).toEqual({})
})

it('lets who only reads something change nothing of it', async () => {
  const caller = people.accounts.find({ where: { userName: 'chenyn' } })!
  const user = people.user(caller.id)!
  const others = rows().filter(
    row =>
      companyOf(row) === visited &&
      ![row.id, row.owner].includes(caller.id) &&
      (access.canRead(row.id, user) || colleaguesShare.includes(row.kind)) &&
      !access.canChange(row.id, user),
  )
  const ids = new Set(others.map(({ id }) => id))
  const faults = new Set<string>()
  await askAll(caller.id, others, ({ route, changed }) => {
    for (const { id, kind, isNew } of changed)
      if (ids.has(id) && !isNew && !readersRoutes.includes(route)) faults.add(`${route} changes a ${kind}`)
  })
  expect(
    [...faults],
    'Refuse it, or say who may with `change` of `access.add`. What readers may do is one of `readersRoutes`',
  ).toEqual([])
})

it('puts nobody into records who does not work there', async () => {
  const stranger = people.called('songjn').userId
  const lin = people.called('linxm')
  const own = rows().filter(
    row => access.canRead(row.id, lin) && JSON.stringify(othersIn(row, stranger)).includes(stranger),
  )
  const faults = new Set<string>()
  await askAll(
    lin.userId,
    own,
    ({ route, changed }) => {
      const written = rows(changed.map(({ id }) => id))
      for (const { kind, data } of written)
        if (data.includes(stranger) && !strangersRoutes.includes(route))
          faults.add(`${route} puts them into a ${kind}`)
    },
    stranger,
  )
  expect([...faults], 'These need `people.checkColleagues`').toEqual([])
})

const wholeFile =
  'It reads what the tests before it have gathered of forms: run the whole file, with `ROUTES` that take some'

it('answers whoever has changed something once more when the answer got lost', () => {
  expect(asked.fields.size, wholeFile).toBeGreaterThan(0)
  const faults = [...unkept].filter(route => !unkeptRoutes.includes(route))
  expect(faults, 'These write without `change`, which does it once and keeps the answer').toEqual([])
})

/** Phones fill these in, and searches. */
const untyped =
  /^(id|uid|attendancePoint|device|groupID|to|sdp|fileNickName|fileType|message|sourceInfo|recievers|typeName|expertName|timeoutTime|extendAmountLabel|signed(Start|End)Time)$/

const elsewhere = 'https://elsewhere.example/a.png'
const filesElsewhere = [{ name: 'a.png', url: elsewhere }]

it('takes forms with fields that refusals can name, and with files of this server', () => {
  expect(asked.fields.size, wholeFile).toBeGreaterThan(0)
  const fits = (field: z.ZodType, ...values: unknown[]) =>
    values.some(value => field.safeParse(value).success)
  const nameless = new Set<string>()
  const open = new Set<string>()
  for (const [field, name] of asked.fields) {
    const isText = fits(field, '保管人'.repeat(30)) && !fits(field, '保'.repeat(1_000_000))
    const isTime = fits(field, '2099-03-05', '2099-03-05 08:00') && !fits(field, '保')
    if ((isText || isTime) && !untyped.test(name) && !fieldNames[name]) nameless.add(name)
    if (/^(files?|url|accessory|annex|appendix|attachment|document|voucher)$/i.test(name))
      if (fits(field, elsewhere, filesElsewhere, JSON.stringify(filesElsewhere))) open.add(name)
  }
  expect([...open], 'These are `files`, `attachments` or `paths` of `server/fields.ts`').toEqual([])
  const endless = '保'.repeat(3_000_000)
  const unlimited = [...written].flatMap(([field, name]) =>
    field.safeParse(endless).data === endless ? name : [],
  )
  expect(unlimited, 'These need a limit, as `text` and `filled` of `server/fields.ts` have one').toEqual([])
  expect([...nameless], 'Refusals call them by their names in `server/fieldNames.ts`').toEqual([])
})

it('changes what was saved when its form comes again after a lost answer, with another text', async () => {
  const lin = people.called('linxm')
  const own = rows().filter(row => access.canRead(row.id, lin))
  const askAgain = askerIn(here, lin.userId)
  // Each change of an article keeps what it was.
  const count = () => rows().filter(({ kind }) => kind !== 'article-revision').length
  const faults = new Set<string>()
  await askAll(lin.userId, own, async ({ route, record, form, changed }) => {
    if (!changed.some(({ isNew, kind }) => isNew && kind !== 'answer')) return
    const before = count()
    await askAgain(route, record, form, `${asked.mark};changed;1`)
    if (count() > before) faults.add(route)
  })
  expect([...faults], '`change` needs `again` there, or these are saved twice').toEqual([])
})
