import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import { afterAll, expect, it, vi } from 'vitest'
import { formatDate } from '../../src/app/dates'
import { hour, minute } from '../../src/app/moments'
import { settings } from '../settings'
import { noticesTo, openCompany } from '../testing'

const speech = serve({
  fetch: new Hono().post('/', async c => {
    const { file } = await c.req.parseBody()
    return c.json({ text: `听到${await (file as File).text()}` })
  }).fetch,
  port: 0,
  hostname: '127.0.0.1',
})
await once(speech, 'listening')
afterAll(() => speech.close())
const speechService = `http://127.0.0.1:${(speech.address() as AddressInfo).port}/`

const begin = new Date('2025-03-05T08:00').getTime()

/** linxm plans a meeting with chenyn and zhaozx; sunrx is not invited. */
async function openMeeting({ form = {}, speechService }: { form?: object; speechService?: string } = {}) {
  let time = begin
  const { as, services, company } = await openCompany({
    now: () => time,
    settings: { ...settings, speechService },
  })
  const idOf = (userName: string) => services.people.called(userName).userId
  const people = (...names: string[]) => names.map(name => ({ id: idOf(name) }))
  const [lin, chen, zhao, sun] = ['linxm', 'chenyn', 'zhaozx', 'sunrx'].map(as)
  const { data: meetingId } = await lin.post('/office/meeting/addOrUpd', {
    meetingName: '排期',
    stime: '2025-03-05 10:00:00',
    reminderStartTime: 30,
    joinPersonList: people('chenyn', 'zhaozx'),
    ...form,
  })
  type Phone = typeof lin
  const open = async (phone: Phone) => phone.get(`/office/meeting/detail/${meetingId}`)
  return {
    ...{ as, services, company, lin, chen, zhao, sun, meetingId, people, open },
    save: async (phone: Phone, changes: object) =>
      (await phone.post('/office/meeting/addOrUpd', { meetingId, ...changes })).code,
    setStatus: async (phone: Phone, status: number) =>
      (await phone.post('/office/meeting/changeStatus', { meetingId, status })).code,
    record: async (phone: Phone, name: string, text = name) =>
      (await phone.upload('/office/meeting/uploadMeetingFile', new File([text], name), { meetingId })).code,
    until: (moment: string) => (time = new Date(`2025-03-05T${moment}`).getTime()),
    after: (milliseconds: number) => (time += milliseconds),
    reminders: async (userName: string) => {
      await services.agenda.settle()
      return noticesTo(services, userName)
        .filter(notice => notice.meetingId === meetingId)
        .map(({ stime }) => stime.slice(11, 16))
    },
  }
}

it('lets its people take part, its host alone change it, and nobody else see it', async () => {
  const { lin, chen, sun, meetingId, open, save, setStatus, people } = await openMeeting()
  expect((await open(sun)).code).toBe(1001)
  expect(await save(sun, { remark: 'x' })).toBe(1001)
  expect(await setStatus(sun, 1)).toBe(1001)
  expect((await sun.post(`/office/meeting/meetingRecordParse/${meetingId}`)).code).toBe(1001)

  const others = {
    meetingName: '改名',
    joinPersonList: [],
    attachmentText: 'x',
    aiAttachmentText: 'x',
    status: 1,
  }
  expect(await save(chen, { ...others, remark: '<p>记录</p>' })).toBe(1000)
  expect((await open(chen)).data).toMatchObject({
    meetingName: '排期',
    remark: '<p>记录</p>',
    attachmentText: '',
    aiAttachmentText: '',
    status: 0,
    stime: new Date('2025-03-05T10:00').toISOString(),
    participatesList: [{ name: '陈一诺' }, { name: '赵子轩' }],
  })
  expect((await chen.del(`/office/meeting/delete/${meetingId}`)).code).toBe(1001)

  expect(await setStatus(chen, 1)).toBe(1000)
  expect((await lin.del(`/office/meeting/delete/${meetingId}`)).code).toBe(1001)
  expect(await save(chen, { status: 2 })).toBe(1000)
  expect(await save(chen, { remark: '太晚了' })).toBe(1001)
  expect(await save(lin, { remark: '<p>定稿</p>', joinPersonList: people('chenyn') })).toBe(1000)
  expect((await open(lin)).data).toMatchObject({ status: 2, remark: '<p>定稿</p>', meetingName: '排期' })
  expect((await open(lin)).data.participatesList).toHaveLength(1)
})

it('lets one phone record at a time', async () => {
  const { services, as, lin, chen, zhao, open, save, setStatus, after } = await openMeeting()
  const status = async () => (await open(lin)).data.status
  expect(await setStatus(chen, 3)).toBe(1001)
  await setStatus(lin, 1)
  expect(await setStatus(chen, 3)).toBe(1000)
  expect(await setStatus(zhao, 3)).toBe(1001)
  expect(await setStatus(chen, 3)).toBe(1000)
  // The lock is not theirs.
  expect(await setStatus(zhao, 1)).toBe(1000)
  expect(await status()).toBe(3)
  after(14 * minute)
  expect(await status()).toBe(3)
  // Notes say nothing of the phone that records.
  await save(lin, { remark: '<p>记录</p>' })
  after(minute)
  expect(await status()).toBe(1)
  expect(await setStatus(zhao, 3)).toBe(1000)
  // Signed out in the middle, and back.
  services.sessions.end(services.sessions.idOf(zhao.token))
  const again = as('zhaozx')
  expect(await setStatus(again, 3)).toBe(1000)
  await save(lin, { status: 2 })
  expect(await setStatus(again, 1)).toBe(1000)
  expect(await setStatus(again, 3)).toBe(1001)
  expect(await status()).toBe(2)
})

it('stores each recording once, in the order of their starts, also late ones', async () => {
  const { company, services, lin, chen, zhao, open, save, setStatus, record } = await openMeeting()
  await setStatus(chen, 1)
  await setStatus(chen, 3)
  expect(await record(chen, '1741140000002-b.mp3')).toBe(1000)
  await save(lin, { status: 2, joinPersonList: [] })
  expect(await record(chen, '1741140000001-a.mp3')).toBe(1000)
  expect(await record(chen, '1741140000002-b.mp3')).toBe(1000)
  expect(await record(zhao, '1741140000003-c.mp3')).toBe(1001)
  expect(readdirSync(services.files).filter(name => name.endsWith('mp3'))).toHaveLength(2)

  const { attachment } = (await open(lin)).data
  const texts = attachment.split(',').map(async (address: string) => {
    const file = await company.request(new URL(address).pathname)
    return file.text()
  })
  expect(await Promise.all(texts)).toEqual(['1741140000001-a.mp3', '1741140000002-b.mp3'])
})

it.each([
  { name: 'with a speech service', speechService, texts: ['听到甲', '听到乙'] },
  {
    name: 'without one',
    speechService: undefined,
    texts: ['录音1：未配置语音识别，暂无文字', '录音2：未配置语音识别，暂无文字'],
  },
])('writes the recordings down behind what was corrected, $name', async ({ speechService, texts }) => {
  const { lin, chen, meetingId, open, save, setStatus, record } = await openMeeting({ speechService })
  const transcript = async () => (await open(lin)).data.attachmentText
  const parse = () => chen.post(`/office/meeting/meetingRecordParse/${meetingId}`)
  await setStatus(chen, 1)
  await setStatus(chen, 3)
  await record(chen, '1741140000001-a.mp3', '甲')
  await parse()
  await vi.waitFor(async () => expect(await transcript()).toBe(texts[0]))
  await record(chen, '1741140000002-b.mp3', '乙')
  await parse()
  await vi.waitFor(async () => expect(await transcript()).toBe(texts.join('\n')))
  await save(lin, { attachmentText: '改正', before: { attachmentText: texts[0] } })
  expect(await transcript()).toBe(`改正\n${texts[1]}`)
})

it('reminds everybody once of each start', async () => {
  const { lin, reminders, save, until, people, setStatus } = await openMeeting()
  until('09:29')
  expect(await reminders('chenyn')).toEqual([])
  until('09:30')
  expect([await reminders('linxm'), await reminders('chenyn')]).toEqual([['10:00'], ['10:00']])
  await save(lin, { joinPersonList: people('chenyn', 'sunrx') })
  expect([await reminders('chenyn'), await reminders('sunrx')]).toEqual([['10:00'], ['10:00']])
  await save(lin, { stime: '2025-03-05 11:00:00' })
  until('10:30')
  expect([await reminders('chenyn'), await reminders('zhaozx')]).toEqual([['10:00', '11:00'], ['10:00']])
  await save(lin, { stime: '2025-03-05 12:00:00' })
  await setStatus(lin, 1)
  until('12:00')
  expect(await reminders('chenyn')).toHaveLength(2)
})

it('keeps who has left in the list, without a reminder', async () => {
  const { services, lin, open, save, until, people, reminders } = await openMeeting()
  services.people.leave(services.people.called('zhaozx').userId)
  expect(await save(lin, { joinPersonList: people('chenyn', 'zhaozx') })).toBe(1000)
  expect((await open(lin)).data.participatesList).toHaveLength(2)
  until('09:45')
  expect([await reminders('chenyn'), await reminders('zhaozx')]).toEqual([['10:00'], []])
  const form = { meetingName: '新会议', joinPersonList: people('zhaozx') }
  expect((await lin.post('/office/meeting/addOrUpd', form)).code).toBe(1001)
})

it('lists what runs, then what comes next, then the latest', async () => {
  const { lin, as, after } = await openMeeting()
  const zheng = as('zhengkx')
  const plan = async (meetingName: string, hours: number) =>
    (
      await zheng.post('/office/meeting/addOrUpd', {
        meetingName,
        stime: formatDate(begin + hours * hour),
        attachmentText: '很长',
      })
    ).data
  for (const [name, hours] of [
    ['明天', 24],
    ['今早', 1],
    ['后天', 48],
  ] as const)
    await plan(name, hours)
  await zheng.post('/office/meeting/changeStatus', { meetingId: await plan('现在', 0), status: 1 })
  const names = async () => {
    const { data } = await zheng.get('/office/meeting/list?status=0,1,3&meetingType=1')
    expect(JSON.stringify(data)).not.toContain('很长')
    return data.list
      .map(({ meetingName }: { meetingName: string }) => meetingName)
      .filter((name: string) => name.length === 2)
  }
  expect(await names()).toEqual(['现在', '今早', '明天', '后天'])
  after(20 * hour)
  expect(await names()).toEqual(['现在', '明天', '后天', '今早'])
  expect((await lin.get('/office/meeting/list?status=2&meetingType=2')).data.total).toBe(1)
})
