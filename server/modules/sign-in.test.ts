import { constants, publicEncrypt } from 'node:crypto'
import { expect, it, vi } from 'vitest'
import { settings } from '../settings'
import { openCompany } from '../testing'

const fixed = { ...settings, fixedCode: 'KERN', weChatTestIdentity: 'wechat-of-lin' }
const phoneOfLin = '13800000002'

async function start(changed: Partial<typeof settings> = {}) {
  let time = Date.now()
  const { as, withToken, app } = await openCompany({
    settings: { ...fixed, ...changed },
    now: () => time,
  })
  const stranger = as()

  async function signIn(username: string, password = settings.password, change: object = {}) {
    const { data } = await stranger.get('/captchaImage')
    const key = `-----BEGIN PUBLIC KEY-----\n${data.pk}\n-----END PUBLIC KEY-----`
    const encrypted = publicEncrypt({ key, padding: constants.RSA_PKCS1_PADDING }, Buffer.from(password))
    return stranger.post('/login', {
      username,
      password: encrypted.toString('base64'),
      code: 'kern',
      uuid: data.uuid,
      loginType: 1,
      ...change,
    })
  }
  async function sendCode(phone: string) {
    time += 60_000
    return (await stranger.get(`/getSmsCode?phoneNumber=${phone}`)).data.uuid
  }
  const whoIs = async (token: string) => (await withToken(token).get('/getInfo')).data?.user.userName
  return { as, withToken, app, stranger, signIn, sendCode, whoIs, wait: (ms: number) => (time += ms) }
}

it('starts a session only with the right password and captcha', async () => {
  const { signIn, whoIs, stranger } = await start()
  for (const name of ['chenyn', '13800000003', '\u202d+86 138 0000 0003\u202c'])
    expect(await whoIs((await signIn(name)).data)).toBe('chenyn')
  for (const refused of [
    await signIn('chenyn', 'wrong'),
    await signIn('nobody'),
    await signIn('chenyn', settings.password, { password: settings.password }),
    await signIn('chenyn', settings.password, { password: Buffer.alloc(256, 1).toString('base64') }),
  ])
    expect(refused).toMatchObject({ code: 1001, msg: '账号或密码错误' })
  expect(await signIn('chenyn', settings.password, { code: 'XXXX' })).toMatchObject({ code: 1001 })

  const { data } = await stranger.get('/captchaImage')
  const first = await signIn('chenyn', settings.password, { uuid: data.uuid })
  const second = await signIn('chenyn', settings.password, { uuid: data.uuid })
  expect([first.code, second.code]).toEqual([1000, 1001])
})

it('accepts an SMS code once, for a limited time, and only for its phone number', async () => {
  const { stranger, sendCode, whoIs, wait } = await start()
  const signIn = (username: string, uuid: string, code = 'KERN', companyId?: string) =>
    stranger.post('/login', { username, password: '', code, uuid, loginType: 2, companyId })

  const { data: companies } = await stranger.get(`/selectMoreCompany/${phoneOfLin}`)
  expect(companies.map((company: { companyName: string }) => company.companyName)).toEqual([
    '晨光科技',
    '海川商贸',
  ])

  const uuid = await sendCode(phoneOfLin)
  expect((await signIn('13800000003', uuid)).code).toBe(1001)
  expect((await signIn(phoneOfLin, uuid, '000000')).code).toBe(1001)
  const { data: token } = await signIn(phoneOfLin, uuid, 'KERN', companies[1].companyId)
  expect(await whoIs(token)).toBe('linxm.hc')
  expect((await signIn(phoneOfLin, uuid)).code).toBe(1001)

  const late = await sendCode(phoneOfLin)
  wait(31 * 60_000)
  expect((await signIn(phoneOfLin, late)).code).toBe(1001)
})

it('creates codes that nobody can guess for thousands of phone numbers at once', async () => {
  const log = vi.spyOn(console, 'log').mockReturnValue()
  const { sendCode } = await start({ fixedCode: undefined })
  await sendCode(phoneOfLin)
  expect(log).toHaveBeenCalledWith(expect.stringMatching(/：\d{9}$/))
  log.mockRestore()
})

it('limits guesses, whether or not the account exists', async () => {
  const { stranger, signIn, sendCode, wait } = await start()
  for (const name of ['chenyn', 'nobody']) {
    const answers = await Promise.all(Array.from({ length: 11 }, () => signIn(name, 'wrong')))
    expect(answers.map(({ msg }) => msg).sort()).toEqual([
      '操作过于频繁，请10分钟后再试',
      ...Array<string>(10).fill('账号或密码错误'),
    ])
  }
  expect((await signIn('chenyn')).code).toBe(1001)
  expect((await signIn('zhaozx')).code).toBe(1000)
  wait(10 * 60_000)
  expect((await signIn('chenyn')).code).toBe(1000)

  const guess = async (code: string) =>
    stranger.post('/login', {
      username: phoneOfLin,
      password: '',
      code,
      loginType: 2,
      uuid: await sendCode(phoneOfLin),
    })
  for (let tries = 0; tries < 5; tries++) expect((await guess('000000')).msg).toBe('验证码错误或已失效')
  expect((await guess('KERN')).msg).toBe('操作过于频繁，请5分钟后再试')

  const company = { name: '远山设计', user: '夏远山', phonenumber: '13900000009', remark: '' }
  const request = () => stranger.post('/system/company/request', company)
  for (let count = 0; count < 300; count++) expect((await request()).code).toBe(1000)
  expect((await request()).msg).toMatch('操作过于频繁')
  wait(10 * 60_000)

  const ask = () => stranger.get('/getSmsCode?phoneNumber=13800000003')
  expect([(await ask()).code, (await ask()).msg]).toEqual([1000, '操作过于频繁，请60秒后再试'])
  expect((await stranger.get('/selectMoreCompany/chenyn')).data).toEqual([])
})

it('starts a session for guests with the account of a visitor, but never with a colleague’s', async () => {
  const { stranger, whoIs } = await start()
  const enter = (username: string, password = settings.password) =>
    stranger.post('/loginDebug', { username, password, code: '', uuid: '', loginType: 0 })
  expect((await enter('chenyn')).msg).toBe('账号或密码错误')
  // Only wrong passwords count towards the limit, not successful sign-ins.
  for (let reader = 0; reader < 12; reader++) expect(await whoIs((await enter('lusq')).data)).toBe('lusq')
  for (let tries = 0; tries < 10; tries++) expect((await enter('lusq', 'wrong')).msg).toBe('账号或密码错误')
  expect((await enter('lusq')).msg).toMatch('操作过于频繁')
})

/** Opens a server behind a proxy, which sends the address of each guest. */
async function startForGuests() {
  const { app, signIn } = await start({ publicUrl: 'https://office.example' })
  async function enter(from: string, username: string, password = settings.password) {
    const response = await app.request('/api/loginDebug', {
      method: 'POST',
      headers: { 'X-Forwarded-For': from },
      body: JSON.stringify({ username, password }),
    })
    return response.json()
  }
  return { signIn, enter }
}

it('lets hundreds of guests with the same address sign in at once', async () => {
  const { enter } = await startForGuests()
  await enter('10.0.0.1', 'lusq')
  const answers = await Promise.all(Array.from({ length: 300 }, () => enter('10.0.0.1', 'lusq')))
  expect(new Set(answers.map(({ code }) => code))).toEqual(new Set([1000]))
})

it('limits guesses by IPv6 network, not by address', async () => {
  const { enter } = await startForGuests()
  for (let tries = 0; tries < 10; tries++) await enter(`2001:db8::2:0:0:${tries}`, 'lusq', 'wrong')
  expect((await enter('2001:db8:0:0:3::1', 'lusq')).msg).toMatch('操作过于频繁')
  expect(await enter('2001:db8:0:1::1', 'lusq')).toMatchObject({ code: 1000 })
})

it('does not let colleagues or other guests wait while somebody guesses', async () => {
  const { signIn, enter } = await startForGuests()
  // The first sign-in takes longer, since the server creates its keys.
  await signIn('chenyn')
  let guessed = 0
  const guesses = Array.from({ length: 40 }, (_, index) =>
    enter('10.0.0.1', `guest${index}`).then(() => guessed++),
  )
  await Promise.race(guesses)
  expect(await Promise.all([signIn('chenyn'), enter('10.0.0.2', 'lusq')])).toMatchObject([
    { code: 1000 },
    { code: 1000 },
  ])
  expect(guessed).toBeLessThan(30)
  await Promise.all(guesses)
})

it('lets guests read, but not change anything for others who share their account', async () => {
  const { as, stranger, signIn, withToken, whoIs } = await start()
  const guest = withToken(
    (await stranger.post('/loginDebug', { username: 'lusq', password: settings.password })).data,
  )
  const file = new File(['x'], 'a.txt')
  for (const answer of [
    await guest.del('/sys/monitor/v1/online/logoutAndDel'),
    await guest.post('/marked/key/v1/add', { content: 'x', source: 4 }),
    await guest.upload('/storage/v1/uploadAvatar', file),
    await guest.get('/config/v1/searchUser?phoneNumber=13800000001'),
    // Everybody can find the guests' password in the app, and use it on the page for signing in.
    await withToken((await signIn('lusq')).data).del('/sys/monitor/v1/online/logoutAndDel'),
  ])
    expect(answer).toMatchObject({ code: 1001, msg: '请登录后操作' })
  expect(await whoIs(guest.token)).toBe('lusq')
  const { data: circle } = await guest.post('/businessCircle/queryList')
  const card = await guest.get(`/sys/user/v1/getUserByCode/${circle.list[0].userCode}`)
  expect(card).toMatchObject({ code: 1000, data: { phoneNumber: '' } })
  const [{ sysDeptInfo: hosts }] = (await guest.get('/todos/v1/organizing')).data
  expect(hosts).toMatchObject([{ name: '林小满', phonenumber: '', userName: '' }])
  const { data } = await guest.post('/university/queryList')
  expect((await guest.get(`/university/getInfoById/${data.list[0].universityId}/5`)).code).toBe(1000)
  expect((await as('lusq').post('/marked/key/v1/add', { content: 'x', source: 4 })).code).toBe(1000)
})

it('lets nobody change anything with the guests’ password before the first guest arrives', async () => {
  const { signIn, withToken } = await start({ guestName: 'lusq' })
  const outsider = withToken((await signIn('lusq')).data)
  expect(await outsider.del('/sys/monitor/v1/online/logoutAndDel')).toMatchObject({ msg: '请登录后操作' })
})

it('switches only between companies of the same person', async () => {
  const { as, whoIs } = await start()
  const companyOf = async (userName: string) => (await as(userName).get('/getInfo')).data.user.companyId
  const elsewhere = { companyId: await companyOf('songjn') }
  expect(await whoIs((await as('linxm').post('/switchCompany', elsewhere)).data)).toBe('linxm.hc')
  expect(await as('chenyn').post('/switchCompany', elsewhere)).toMatchObject({ code: 1001 })
})

it('binds a WeChat account to the phone number after a code was sent there', async () => {
  const { as, stranger, sendCode, whoIs, wait } = await start()
  const weChat = (accessToken = 'wechat-of-lin') =>
    stranger.post('/weixin/appWxinLogin', { appOpenId: '', accessToken })
  expect((await weChat('someone')).code).toBe(1001)

  const { data: first } = await weChat()
  expect(first.type).toBe(1)
  const bind = async (code: string) =>
    stranger.post('/weixin/appBindPhone', {
      appOpenid: first.value,
      phone: phoneOfLin,
      code,
      uuid: await sendCode(phoneOfLin),
    })
  expect((await bind('0000')).code).toBe(1001)
  // The administrator is asked for the code, and answers late.
  wait(29 * 60_000)
  expect((await bind('KERN')).data.type).toBe(3)
  expect((await bind('KERN')).code).toBe(1001)

  const { data: choice } = await weChat()
  const { clientId } = choice.value[1]
  expect(await whoIs((await stranger.post('/autoBindLogin', { clientId })).data)).toBe('linxm.hc')
  expect((await stranger.post('/autoBindLogin', { clientId })).code).toBe(1001)
  // The user has deleted this account in the meantime.
  await as('linxm').del('/sys/monitor/v1/online/logoutAndDel')
  expect((await stranger.post('/autoBindLogin', choice.value[0])).code).toBe(1001)
})

it('resets the password of all accounts with a phone number, and ends their sessions', async () => {
  const { as, stranger, sendCode, signIn, whoIs } = await start()
  const sessions = [as('linxm'), as('linxm.hc'), as('chenyn')]
  const reset = async (code: string, password = 'New word') =>
    stranger.post('/resetPwd', {
      username: phoneOfLin,
      code,
      uuid: await sendCode(phoneOfLin),
      password,
    })
  expect((await reset('0000')).code).toBe(1001)
  expect((await reset('KERN', 'simple')).msg).toBe('密码强度不足')
  expect((await signIn('linxm', 'New word')).code).toBe(1001)
  expect((await reset('KERN')).code).toBe(1000)
  expect((await signIn('linxm', 'New word')).code).toBe(1000)
  expect((await signIn('linxm.hc', 'New word')).code).toBe(1000)
  expect(await Promise.all(sessions.map(({ token }) => whoIs(token)))).toEqual([
    undefined,
    undefined,
    'chenyn',
  ])
})

it('deletes an account, and gives its subordinates to the next superior', async () => {
  const { as, stranger, signIn, sendCode } = await start()
  const lin = as('linxm')
  expect((await lin.del('/sys/monitor/v1/online/logoutAndDel')).code).toBe(1000)
  expect((await lin.get('/getInfo')).code).toBe(1002)
  expect((await signIn('linxm')).code).toBe(1001)
  expect((await signIn('linxm.hc')).code).toBe(1000)
  const { data } = await as('chenyn').get('/todos/v1/getJobPersonnelList')
  expect(data.superiorPersonnel).toMatchObject([{ userName: '周明远' }])
  // The last account with this number is gone, so a new password would be useless.
  await as('linxm.hc').del('/sys/monitor/v1/online/logoutAndDel')
  const form = { username: phoneOfLin, code: 'KERN', uuid: await sendCode(phoneOfLin), password: 'New word' }
  expect(await stranger.post('/resetPwd', form)).toMatchObject({ msg: '该手机号尚未注册' })
})

it('registers a company with its first administrator', async () => {
  const { stranger, signIn, withToken, sendCode } = await start()
  const { rows: industries } = await stranger.get(
    '/system/dict/data/list?dictType=industry&pageSize=100&pageNum=1',
  )
  const phonenumber = '13900000009'
  const form = {
    companyName: '远山设计',
    industry: industries[0].dictCode,
    creditCode: '',
    nickName: '夏远山',
    userName: 'xiayuanshan',
    password: 'Yuanshan1',
    phonenumber,
    phonenuCode: 'KERN',
    uuid: (await stranger.get(`/getSmsCodeNew?phoneNumber=${phonenumber}`)).data.uuid,
  }
  const taken = async () => (await stranger.post('/admin/company/v1/checkCompanyCode', form)).data
  expect(await taken()).toBe(0)
  expect((await stranger.post('/system/user/register', { ...form, phonenuCode: '0000' })).code).toBe(1001)
  for (const userName of ['zhoumy', phoneOfLin])
    expect((await stranger.post('/system/user/register', { ...form, userName })).code).toBe(1001)
  const registering = stranger.lossyForm()
  expect((await registering.post('/system/user/register', form)).code).toBe(1000)
  expect(await registering.post('/system/user/register', { ...form, nickName: '夏远' })).toMatchObject({
    msg: '刚才已注册成功，请返回登录',
  })
  expect(await taken()).toBe(1)
  const { data: token } = await signIn('xiayuanshan', 'Yuanshan1')

  // After everybody has left, the founder may register the company again. Nobody else gets the account name.
  const weChat = () => stranger.post('/weixin/appWxinLogin', { accessToken: fixed.weChatTestIdentity })
  const proof = { phone: phonenumber, code: 'KERN', uuid: await sendCode(phonenumber) }
  await stranger.post('/weixin/appBindPhone', { ...proof, appOpenid: (await weChat()).data.value })
  await withToken(token).del('/sys/monitor/v1/online/logoutAndDel')
  expect(await taken()).toBe(0)
  const other = { ...form, phonenumber: '13900000010' }
  expect(await stranger.post('/system/user/register', other)).toMatchObject({ msg: '账号已存在' })
  const again = { ...form, password: 'Yuanshan2', uuid: await sendCode(phonenumber) }
  expect(await stranger.post('/system/user/register', again)).toMatchObject({ code: 1000 })
  expect((await signIn('xiayuanshan', 'Yuanshan2')).code).toBe(1000)
  // The phone number may have a new owner, so the link to the WeChat account is gone.
  expect((await weChat()).data.type).toBe(1)
})
