import { expect, it } from 'vitest'
import type { EmailInfo } from '../../src/api/records/mail'
import { openCompany } from '../testing'

const { as, app, services } = await openCompany()
// huangyt already has a mail account, from the sample data.
const [he, gao, song, huang] = ['hejs', 'gaoyh', 'songjn', 'huangyt'].map(as)
type Asker = typeof he

const bind = async (asker: Asker, emailAddress: string) =>
  asker.post('/email/emailUser', { emailType: 'MORVANTA', emailAddress, emailAuthcode: 'secret-code' })
const heAccountId = (await bind(he, 'he@a.example')).data as string
const gaoAccountId = (await bind(gao, 'gao@a.example')).data as string
const songAccountId = (await bind(song, 'Song@b-c.163.example')).data as string

const text = { subject: '报价', content: '<p>请看附件</p>' }
const send = (asker: Asker, emailUserId: string, receiveAddr: string, more = {}) =>
  asker.post('/email/emailBox', { ...text, boxType: 1, emailUserId, receiveAddr, ...more })
const list = async (asker: Asker, query: string) =>
  (await asker.get(`/email/emailBox/list?${query}`)).data.list as EmailInfo[]
const newest = async (asker: Asker, box = 2) => {
  const [{ id }] = await list(asker, `boxType=${box}`)
  return (await asker.get(`/email/emailBox/${id}`)).data as EmailInfo
}
const letters = () =>
  services.db.prepare("select count(*) as count from records where kind = 'mail-letter'").get() as {
    count: number
  }

it('delivers a mail to all receivers, each with a copy of their own, but stores its text once', async () => {
  const before = letters().count
  const file = `/files/${'a'.repeat(32)}.pdf`
  await send(he, heAccountId, '高远航 <GAO@a.example>；song@B-C.163.example', {
    carbonAddr: 'he@a.example',
    attachment: `https://elsewhere.example${file}`,
    fromAddr: 'boss@a.example',
  })
  expect(await newest(he, 1)).toMatchObject({ sendStatus: 1, fromAddr: 'he@a.example', readed: 1 })
  for (const asker of [he, gao, song]) {
    expect((await asker.get('/email/emailBox/getUserEmailCount')).data).toBe(1)
    expect(await newest(asker)).toMatchObject({
      ...text,
      boxType: 2,
      readed: 0,
      fromAddr: '何嘉树 <he@a.example>',
      attachment: `http://localhost${file}`,
    })
  }
  expect(letters().count).toBe(before + 1)

  const { id } = await newest(gao)
  await gao.put('/email/emailBox', { id, readed: 1 })
  expect(await list(gao, 'boxType=2&readed=0')).toEqual([])
  expect(await list(gao, 'boxType=2&readed=&searchValue=何嘉')).toHaveLength(1)

  const own = [...(await list(he, 'boxType=1')), ...(await list(he, 'boxType=2'))].map(mail => mail.id)
  await he.del(`/email/emailBox/${own.join()}`)
  await gao.del(`/email/emailBox/${id}`)
  expect(await newest(song)).toMatchObject(text)
  await song.del(`/email/emailBox/${(await newest(song)).id}`)
  expect(letters().count).toBe(before)
})

it('removes addresses from the sender’s name', async () => {
  const { userId } = services.people.byUserName('hejs')
  services.people.accounts.change(userId, { nickName: '周明远 <zhoumy@a.example>\u202e' })
  await send(he, heAccountId, 'gao@a.example')
  expect((await newest(gao)).fromAddr).toBe('周明远  zhoumy a.example   <he@a.example>')
  services.people.accounts.change(userId, { nickName: '何嘉树' })
})

it('says which addresses do not exist, and delivers the mail to the others', async () => {
  const missing = { missingAddr: 'Nobody@a.example' }
  const { data } = await send(he, heAccountId, 'gao@a.example,何 <Nobody@a.example>')
  expect(data).toMatchObject({ ...missing, reached: true })
  expect(await newest(he, 1)).toMatchObject({ ...missing, sendStatus: 0 })
  expect(await newest(gao)).toMatchObject(text)
  expect((await send(he, heAccountId, 'Nobody@a.example')).data).toMatchObject({ ...missing, reached: false })
})

it('keeps a draft as it was written', async () => {
  const draft = {
    subject: '半句',
    content: '<p>还没',
    receiveAddr: 'gao@a.example',
    carbonAddr: 'x@y.example',
  }
  await he.post('/email/emailBox', { ...draft, boxType: 0, emailUserId: heAccountId })
  expect(await newest(he, 0)).toMatchObject({ ...draft, emailUserId: heAccountId, sendDate: '' })
})

it('sends an edited draft once after a lost response, and never changes a sent mail', async () => {
  const form = { ...text, boxType: 0, emailUserId: heAccountId, receiveAddr: 'gao@a.example' }
  const drafts = (await list(he, 'boxType=0')).length
  const sent = { ...form, boxType: 1, subject: '终稿' }
  const lossy = he.lossyForm()
  await lossy.post('/email/emailBox', form)
  await lossy.post('/email/emailBox', sent)
  expect(await list(he, 'boxType=0')).toHaveLength(drafts)
  expect(await newest(gao)).toMatchObject({ subject: '终稿' })
  const later = await lossy.post('/email/emailBox', { ...sent, subject: '再改' })
  expect(later.msg).toBe('刚才已提交成功，请返回列表查看')
  expect(await newest(gao)).toMatchObject({ subject: '终稿' })
})

it.each<[string, () => Promise<{ code: number; msg: string }>, string]>([
  ['an account of somebody else', () => send(gao, heAccountId, 'he@a.example'), '该邮箱账号不存在或已删除'],
  ['no receiver', () => send(he, heAccountId, ' ,'), '请填写收件人'],
  [
    'a bad copy address',
    () => send(he, heAccountId, 'gao@a.example', { carbonAddr: '某人' }),
    '请填写正确邮箱：某人',
  ],
  [
    'a mail for an inbox',
    () => send(he, heAccountId, 'gao@a.example', { boxType: 2 }),
    '提交的内容有误，请返回后重试',
  ],
  [
    'more than 500 addresses',
    () => send(he, heAccountId, Array.from({ length: 501 }, (_, index) => `a${index}@a.example`).join()),
    '收件人和抄送人不能超过500个',
  ],
  ['a bound address in capitals', () => bind(gao, 'HE@A.example'), '该邮箱地址已被绑定'],
  ['a name with an address', () => bind(gao, '高 <g@a.example>'), '请输入正确的邮箱地址'],
  ['an address that looks like a bound one', () => bind(gao, 'he\u200b@a.example'), '请输入正确的邮箱地址'],
  [
    'an account of somebody else to disable',
    () => gao.put('/email/emailBox', { id: heAccountId, status: 0 }),
    '该邮箱账号不存在或已删除',
  ],
])('refuses %s', async (_, ask, msg) => expect(await ask()).toMatchObject({ code: 1001, msg }))

it('shows and changes only the user’s own mail', async () => {
  await send(he, heAccountId, 'gao@a.example')
  const { id } = await newest(gao)
  expect((await he.get(`/email/emailBox/${id}`)).code).toBe(1001)
  expect((await he.put('/email/emailBox', { id, readed: 1 })).code).toBe(1001)
  await he.del(`/email/emailBox/${id}`)
  expect(await newest(gao)).toMatchObject({ id, readed: 0 })
})

it('lets a disabled account only receive mail, until it is saved again', async () => {
  await gao.put('/email/emailBox', { id: gaoAccountId, status: 0 })
  expect((await send(gao, gaoAccountId, 'he@a.example')).msg).toBe('该邮箱账号已禁用，无法发送邮件')
  expect((await gao.get('/email/emailUser/userList')).data).toEqual([])
  await send(he, heAccountId, 'gao@a.example', { subject: '照样收到' })
  expect(await newest(gao)).toMatchObject({ subject: '照样收到' })

  const account = {
    id: gaoAccountId,
    emailType: 'MORVANTA',
    emailAddress: 'gao@a.example',
    emailAuthcode: 'other',
  }
  await gao.put('/email/emailUser', account)
  expect((await gao.get('/email/emailUser/userList')).data).toMatchObject([
    { id: gaoAccountId, createBy: '高远航' },
  ])
})

it('reserves the addresses of company mail for the colleagues with these names', async () => {
  const other = { emailType: 'OTHER', emailAuthcode: 'x' }
  const refused = { code: 1001, msg: '该地址属于其他同事' }
  // 何嘉树 has not added this address yet.
  for (const asker of [gao, as('lusq')]) {
    expect(await bind(asker, 'HeJS@chenguang.example')).toMatchObject(refused)
    const form = { ...other, emailAddress: 'hejs@chenguang.example' }
    expect(await asker.post('/email/emailUser', form)).toMatchObject(refused)
  }
  const account = {
    id: gaoAccountId,
    emailType: 'MORVANTA',
    emailAddress: 'hejs@new.example',
    emailAuthcode: 'x',
  }
  expect(await gao.put('/email/emailUser', account)).toMatchObject(refused)
  const free = await gao.post('/email/emailUser', { ...other, emailAddress: 'hejs@private.example' })
  expect(free.code).toBe(1000)
  expect((await bind(he, 'hejs@chenguang.example')).code).toBe(1000)
})

it('does not store the authorisation code', () => {
  const rows = services.db.prepare("select data from records where instr(data, 'secret-code')").all()
  expect(rows).toEqual([])
})

it('suggests recent contacts, and the colleagues of the user’s company', async () => {
  await send(he, heAccountId, 'unknown@a.example,he@a.example,GAO@a.example')
  const { common, company } = (await he.get('/email/emailUser/liaisonCombo')).data
  expect(common.slice(0, 2)).toEqual([{ emailAddress: 'he@a.example' }, { emailAddress: 'GAO@a.example' }])
  const addresses = common.map(({ emailAddress }: { emailAddress: string }) => emailAddress.toLowerCase())
  expect(new Set(addresses).size).toBe(addresses.length)
  expect(company[0].childList).toContainEqual(
    expect.objectContaining({
      name: '客户端组',
      childList: expect.arrayContaining([
        expect.objectContaining({ name: '陈一诺', params: { email: 'chenyn@chenguang.example' } }),
      ]),
    }),
  )
  expect(JSON.stringify(company)).not.toContain('宋佳宁')
  expect(JSON.stringify((await as('lusq').get('/email/emailUser/liaisonCombo')).data)).not.toContain('何嘉树')
})

it('closes the accounts of leavers, so that mail to them fails', async () => {
  for (const name of ['songjn', 'mawj']) services.people.leave(services.people.byUserName(name).userId)
  await send(he, heAccountId, 'song@b-c.163.example')
  expect(await newest(he, 1)).toMatchObject({ sendStatus: 0 })
  expect((await send(huang, songAccountId, 'he@a.example')).code).toBe(1001)
  expect((await bind(he, 'mawj@chenguang.example')).msg).toBe('该地址属于其他同事')
  // A leaver's address stays reserved, even if nobody else uses its domain.
  await bind(as('zhengkx'), 'zhengkx@only.example')
  services.people.leave(services.people.byUserName('zhengkx').userId)
  const other = { emailType: 'OTHER', emailAddress: 'zhengkx@only.example', emailAuthcode: 'x' }
  expect((await he.post('/email/emailUser', other)).msg).toBe('该地址属于其他同事')
})

it('explains how to get an authorisation code, also outside the app', async () => {
  const [{ authCodeDetail }] = (await he.get('/email/emailPlatform/typeList')).data
  expect(await (await app.request(authCodeDetail)).text()).toContain('授权码')
})

it('opens a page of an inbox of 10,000 mails as fast as one of 100', async () => {
  const { mailsOf } = await import('../mail/mails')
  const { records } = mailsOf(services)
  const { userId, companyId } = services.people.byUserName('linxm')
  const [mail] = records.list({ ownerId: userId, where: { boxType: 2 } })
  services.db.transaction(() => {
    for (const [ownerId, count] of [
      ['small', 100],
      ['large', 10_000],
    ] as const)
      for (let index = 0; index < count; index++)
        records.insert(
          { ...mail, readed: index % 2 ? 1 : 0 },
          { companyId, ownerId, createdAt: mail.createdAt + index },
        )
  })()
  const steps = (person: string, role: string) => {
    const begin = performance.now()
    for (let run = 0; run < 100; run++) records.page({ pageSize: 15 }, { people: { person, role } })
    return performance.now() - begin
  }
  for (const role of ['inbox', 'unread']) {
    const ratios = Array.from({ length: 7 }, () => steps('large', role) / steps('small', role))
    expect(Math.min(...ratios)).toBeLessThan(1.5)
  }
})
