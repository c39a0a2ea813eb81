import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { serve } from '@hono/node-server'
import { Hono } from 'hono'
import { afterAll, afterEach, expect, it, vi } from 'vitest'
import { formatDate } from '../../src/app/formatting/dates'
import { hour, minute } from '../../src/app/formatting/dateMath'
import { migrateMeetings } from '../meetings/migrateMeetings'
import { meetingsOf } from '../meetings/meetings'
import type { Recording } from '../meetings/meetings'
import { recordingsOf } from '../meetings/recordings'
import { idempotencyHeader } from '../http/idempotency'
import { settings } from '../settings'
import { createApp } from '../app'
import { noticesTo, openCompany, textsTo } from '../testing'

let isAway = false
const transcribed: string[] = []
const speech = serve({
  fetch: new Hono().post('/', async c => {
    const { file } = await c.req.parseBody()
    const text = await (file as File).text()
    transcribed.push(text)
    return isAway || text === '坏' ? c.body(null, 503) : c.json({ text: `听到${text}` })
  }).fetch,
  port: 0,
  hostname: '127.0.0.1',
})
await once(speech, 'listening')
afterAll(() => speech.close())
afterEach(() => vi.restoreAllMocks())
const speechService = `http://127.0.0.1:${(speech.address() as AddressInfo).port}/`

const begin = new Date('2025-03-05T08:00').getTime()

/** linxm has invited chenyn and zhaozx to a meeting, but not sunrx. */
async function openMeeting({
  form = {},
  speechService: speechServiceUrl,
}: { form?: object; speechService?: string } = {}) {
  let time = begin
  const { as, services, app } = await openCompany({
    now: () => time,
    settings: { ...settings, speechServiceUrl },
  })
  const idOf = (userName: string) => services.people.byUserName(userName).userId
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
  const open = async (phone: Phone, id = meetingId) => phone.get(`/office/meeting/detail/${id}`)
  return {
    ...{ as, services, company: app, lin, chen, zhao, sun, meetingId, people, open },
    save: async (phone: Phone, changes: object) =>
      (await phone.post('/office/meeting/addOrUpd', { meetingId, ...changes })).code,
    setStatus: async (phone: Phone, status: number, every?: number) =>
      (await phone.post('/office/meeting/changeStatus', { meetingId, status, every })).code,
    record: async (phone: Phone, name: string, text = name) =>
      (await phone.upload('/office/meeting/uploadMeetingFile', new File([text], name), { meetingId })).code,
    transcript: (text: string) =>
      vi.waitFor(async () => expect((await open(lin)).data.attachmentText).toBe(text)),
    parse: () => lin.post(`/office/meeting/meetingRecordParse/${meetingId}`),
    until: (moment: string) => (time = new Date(`2025-03-05T${moment}`).getTime()),
    after: (milliseconds: number) => (time += milliseconds),
    /** The start times on the cards for invitations and reminders. */
    cards: async (userName: string) => {
      await services.jobQueue.settle()
      return noticesTo(services, userName)
        .filter(notice => notice.meetingId === meetingId)
        .map(({ stime }) => stime.slice(11, 16))
    },
  }
}

it('lets participants take part, only the host change the meeting, and nobody else see it', async () => {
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

it('lets only one phone record at a time', async () => {
  const { services, as, lin, chen, zhao, open, save, setStatus, after, people } = await openMeeting()
  const status = async () => (await open(lin)).data.status
  expect(await setStatus(chen, 3)).toBe(1001)
  await setStatus(lin, 1)
  expect(await setStatus(chen, 3)).toBe(1000)
  expect(await setStatus(zhao, 3)).toBe(1001)
  expect(await setStatus(chen, 3)).toBe(1000)
  // Other phones can't end the recording.
  expect(await setStatus(zhao, 1)).toBe(1000)
  expect(await status()).toBe(3)
  after(14 * minute)
  expect(await status()).toBe(3)
  // Saving notes doesn't extend the recording's timeout.
  await save(lin, { remark: '<p>记录</p>' })
  after(minute)
  expect(await status()).toBe(1)
  expect(await setStatus(zhao, 3)).toBe(1000)
  // The app now extends the recording's timeout every 30 s.
  await setStatus(zhao, 3, 30)
  after(minute)
  const { changes } = meetingsOf(services).records
  await setStatus(zhao, 3, 30)
  expect(meetingsOf(services).records.changes).toBe(changes)
  after(minute)
  expect(await status()).toBe(3)
  after(minute)
  expect(await status()).toBe(1)
  await setStatus(zhao, 3, 30)
  // The user signs out during the recording, and in again.
  services.sessions.end(services.sessions.idOf(zhao.token))
  const again = as('zhaozx')
  expect(await setStatus(again, 3)).toBe(1000)
  // People who are no longer invited can still end their recording, so that others needn't wait for the timeout.
  await save(lin, { joinPersonList: people('chenyn') })
  expect(await setStatus(again, 1)).toBe(1000)
  expect(await status()).toBe(1)
  expect(await setStatus(again, 1)).toBe(1001)
  await save(lin, { joinPersonList: people('chenyn', 'zhaozx') })
  await save(lin, { status: 2 })
  expect(await setStatus(again, 1)).toBe(1000)
  expect(await setStatus(again, 3)).toBe(1001)
  expect(await status()).toBe(2)
})

it('stores each recording once, in the order of their start times, even if they arrive late', async () => {
  const { company, services, lin, chen, zhao, open, save, setStatus, record } = await openMeeting()
  await setStatus(chen, 1)
  await setStatus(chen, 3)
  expect(await record(chen, '1741140000002-b.mp3')).toBe(1000)
  await save(lin, { status: 2, joinPersonList: [] })
  expect(await record(chen, '1741140000001-a.mp3')).toBe(1000)
  expect(await record(chen, '1741140000002-b.mp3')).toBe(1000)
  expect(await record(zhao, '1741140000003-c.mp3')).toBe(1001)
  expect(readdirSync(services.filesFolder).filter(name => name.endsWith('mp3'))).toHaveLength(2)

  const { attachment } = (await open(lin)).data
  const texts = attachment.split(',').map(async (address: string) => {
    const file = await company.request(new URL(address).pathname)
    return file.text()
  })
  expect(await Promise.all(texts)).toEqual(['1741140000001-a.mp3', '1741140000002-b.mp3'])
})

const waiting = (number: number) => `录音${number}：等待语音识别，暂无文字`

it('transcribes recordings in their order, even if the speech service was down for a day', async () => {
  const { lin, chen, meetingId, transcript, parse, save, setStatus, record, after } = await openMeeting({
    speechService,
  })
  await setStatus(chen, 1)
  await setStatus(chen, 3)
  await record(chen, '1741140000001-a.mp3', '甲')
  await parse()
  await transcript('听到甲')
  vi.spyOn(console, 'error').mockImplementation(() => {})
  isAway = true
  for (const [name, text] of ['乙', '丙'].entries()) await record(chen, `174114000001${name}-b.mp3`, text)
  await parse()
  await transcript(`听到甲\n${waiting(2)}\n${waiting(3)}`)
  // The recordings keep their numbers when an earlier one arrives late.
  await record(chen, '1741140000000-d.mp3', '丁')
  await parse()
  await transcript(`听到甲\n${[2, 3, 4].map(waiting).join('\n')}`)
  const before = { attachmentText: `听到甲\n${waiting(2)}\n${waiting(3)}\n${waiting(4)}` }

  after(24 * hour - minute)
  isAway = false
  await lin.get(`/office/meeting/detail/${meetingId}`)
  const words = '听到乙\n听到丙\n听到丁'
  await transcript(`听到甲\n${words}`)
  // A user has edited the previous transcript, including the line of a waiting recording.
  const attachmentText = before.attachmentText.replace('听到甲', '改正').replace(waiting(3), '？')
  await save(lin, { attachmentText, before })
  await transcript('改正\n听到乙\n？\n听到丁\n听到丙')
})

it('does not let recordings wait for others that the speech service refuses, and gives these up after a day', async () => {
  const { chen, transcript, parse, setStatus, record, after, open } = await openMeeting({ speechService })
  await setStatus(chen, 1)
  await setStatus(chen, 3)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  for (const [index, text] of ['坏', '坏', '好'].entries())
    await record(chen, `174114000000${index}-a.mp3`, text)
  await parse()
  await transcript(`${waiting(1)}\n${waiting(2)}\n听到好`)
  expect((await open(chen)).data.awaitsWords).toBe(true)
  // Placeholders alone are not enough text for meeting minutes.
  const contentText = `${waiting(1)}\n${waiting(2)}`
  expect((await chen.post('/office/meeting/buildMeetingResult', { contentText })).msg).toContain(
    '还没有转成文字',
  )
  after(24 * hour)
  await open(chen)
  await transcript(`录音1：语音识别失败，暂无文字\n录音2：语音识别失败，暂无文字\n听到好`)
  expect((await open(chen)).data.awaitsWords).toBe(false)
})

it('transcribes recordings from before there was a speech service, after new ones', async () => {
  const { services, chen, transcript, parse, setStatus, record } = await openMeeting()
  await setStatus(chen, 1)
  await setStatus(chen, 3)
  await record(chen, '1741140000001-a.mp3', '甲')
  await record(chen, '1741140000002-b.mp3', '乙')
  await parse()
  await transcript('录音1：未配置语音识别，暂无文字\n录音2：未配置语音识别，暂无文字')
  await record(chen, '1741140000003-c.mp3', '丙')
  services.settings.speechServiceUrl = speechService
  transcribed.length = 0
  await createApp(services)
  await services.jobQueue.settle()
  await transcript('听到甲\n听到乙\n听到丙')
  expect(transcribed).toEqual(['丙', '甲', '乙'])
})

it('lets the server start with a full disk while recordings wait for their words', async () => {
  const { services } = await openMeeting()
  vi.spyOn(services.jobQueue, 'enqueueAll').mockImplementation(() => {
    throw Object.assign(new Error('full'), { code: 'SQLITE_FULL' })
  })
  await expect(createApp(services)).resolves.toBeDefined()
})

it('retries recordings that an earlier version has given up', async () => {
  const { services, lin, meetingId, save, transcript } = await openMeeting()
  meetingsOf(services).records.change(meetingId, {
    recordings: ['a', 'b'].map(name => ({ name, path: `/files/${name}.mp3`, isWritten: true }) as Recording),
  })
  await save(lin, { attachmentText: '听到甲\n录音2：语音识别失败，暂无文字' })
  migrateMeetings(services)
  const [second, ...others] = recordingsOf(services).untranscribedOf(meetingId)
  expect([second.name, others]).toEqual(['b', []])
  recordingsOf(services).writeTranscript(meetingId, second, '听到乙', '')
  await transcript('听到甲\n听到乙')
})

it('invites participants at once, and notifies them of changes', async () => {
  const { services, lin, meetingId, cards, save, people } = await openMeeting({
    form: { reminderStartTime: '' },
  })
  expect([await cards('linxm'), await cards('chenyn')]).toEqual([[], ['10:00']])
  await save(lin, { stime: '2025-03-05 11:00:00', joinPersonList: people('chenyn', 'sunrx') })
  await save(lin, { meetingName: '改名' })
  expect([await cards('chenyn'), await cards('sunrx')]).toEqual([['10:00'], ['11:00']])
  await lin.del(`/office/meeting/delete/${meetingId}`)
  const moved = '03-05 10:00 的会议“排期”改到 03-05 11:00'
  const cancelled = '03-05 11:00 的会议“改名”已取消'
  expect(['chenyn', 'zhaozx', 'sunrx'].map(name => textsTo(services, name))).toEqual([
    [moved, cancelled],
    ['03-05 10:00 的会议“排期”已不需要您参加'],
    [cancelled],
  ])
})

it('invites participants who are added while the meeting runs', async () => {
  const { lin, chen, cards, save, setStatus, people } = await openMeeting()
  await setStatus(chen, 1)
  await save(lin, { joinPersonList: people('chenyn', 'sunrx') })
  expect([await cards('chenyn'), await cards('sunrx')]).toEqual([['10:00'], ['10:00']])
})

it('invites nobody to memos, and the participants of a meeting from an earlier version only when its start changes', async () => {
  const memo = await openMeeting({ form: { meetingType: 2 } })
  expect(await memo.cards('chenyn')).toEqual([])
  const { services, lin, meetingId, cards, save, people } = await openMeeting()
  meetingsOf(services).records.change(meetingId, { informed: undefined })
  await save(lin, { joinPersonList: people('chenyn', 'zhaozx', 'sunrx') })
  expect([await cards('chenyn'), await cards('sunrx')]).toEqual([['10:00'], ['10:00']])
  await save(lin, { stime: '2025-03-05 11:00:00' })
  expect([await cards('chenyn'), await cards('sunrx')]).toEqual([['10:00', '11:00'], ['10:00']])
})

it('reminds everybody once of each start time', async () => {
  const { services, lin, cards, save, until, people, setStatus } = await openMeeting()
  until('09:29')
  expect([await cards('linxm'), await cards('chenyn')]).toEqual([[], ['10:00']])
  until('09:30')
  expect([await cards('linxm'), await cards('chenyn')]).toEqual([['10:00'], ['10:00', '10:00']])
  // New participants get no reminder in addition to the invitation.
  await save(lin, { joinPersonList: people('chenyn', 'sunrx') })
  expect([await cards('chenyn'), await cards('sunrx')]).toEqual([['10:00', '10:00'], ['10:00']])
  await save(lin, { stime: '2025-03-05 11:00:00' })
  until('10:30')
  expect([await cards('sunrx'), await cards('zhaozx')]).toEqual([
    ['10:00', '11:00'],
    ['10:00', '10:00'],
  ])
  await save(lin, { stime: '2025-03-05 12:00:00' })
  await setStatus(lin, 1)
  until('12:00')
  expect(await cards('sunrx')).toHaveLength(2)
  const texts = ['linxm', 'chenyn', 'zhaozx'].map(name => textsTo(services, name))
  const moves = ['10:00 的会议“排期”改到 03-05 11:00', '11:00 的会议“排期”改到 03-05 12:00']
  const out = '03-05 10:00 的会议“排期”已不需要您参加'
  expect(texts).toEqual([[], moves.map(move => `03-05 ${move}`), [out]])
})

it('sends the card again to people who were removed and invited again, and notifies them of a cancellation', async () => {
  const { services, lin, meetingId, cards, until, save, people } = await openMeeting()
  until('09:30')
  expect(await cards('chenyn')).toHaveLength(2)
  for (const names of [['zhaozx'], ['chenyn', 'zhaozx']])
    await save(lin, { joinPersonList: people(...names) })
  expect([await cards('chenyn'), await cards('zhaozx')]).toMatchObject([{ length: 3 }, { length: 2 }])
  await lin.del(`/office/meeting/delete/${meetingId}`)
  expect(textsTo(services, 'zhaozx')).toEqual(['03-05 10:00 的会议“排期”已取消'])
  expect(textsTo(services, 'chenyn').at(-1)).toBe('03-05 10:00 的会议“排期”已取消')
})

it('after a reminder, notifies people of each new time and of a cancellation', async () => {
  const { services, lin, meetingId, cards, until, save } = await openMeeting()
  until('09:30')
  expect(await cards('zhaozx')).toHaveLength(2)
  for (const time of ['11:00', '12:00']) await save(lin, { stime: `2025-03-05 ${time}:00` })
  await lin.del(`/office/meeting/delete/${meetingId}`)
  expect(textsTo(services, 'zhaozx')).toEqual([
    '03-05 10:00 的会议“排期”改到 03-05 11:00',
    '03-05 11:00 的会议“排期”改到 03-05 12:00',
    '03-05 12:00 的会议“排期”已取消',
  ])
})

it('sends no messages if the host changes a meeting after its day', async () => {
  const { services, lin, meetingId, cards, until, save, people } = await openMeeting()
  until('24:00')
  await save(lin, { stime: '2025-03-05 11:00:00', joinPersonList: people('zhaozx', 'sunrx') })
  expect(await cards('sunrx')).toEqual([])
  await lin.del(`/office/meeting/delete/${meetingId}`)
  expect(['chenyn', 'zhaozx'].map(name => textsTo(services, name))).toEqual([[], []])
})

it('keeps leavers in the list of participants, but doesn’t remind them', async () => {
  const { services, lin, open, save, until, people, cards } = await openMeeting()
  services.people.leave(services.people.byUserName('zhaozx').userId)
  expect(await save(lin, { joinPersonList: people('chenyn', 'zhaozx') })).toBe(1000)
  expect((await open(lin)).data.participatesList).toHaveLength(2)
  until('09:45')
  expect([await cards('chenyn'), await cards('zhaozx')]).toEqual([['10:00', '10:00'], ['10:00']])
  const form = { meetingName: '新会议', joinPersonList: people('zhaozx') }
  expect((await lin.post('/office/meeting/addOrUpd', form)).code).toBe(1001)
})

it('keeps one meeting when its edited form is resubmitted', async () => {
  const { company, lin, open, people } = await openMeeting()
  const plan = async (meetingName: string, sentAt: number) => {
    const response = await company.request('/api/office/meeting/addOrUpd', {
      method: 'POST',
      headers: { Authorization: lin.token, [idempotencyHeader]: `form;${sentAt};${sentAt}` },
      body: JSON.stringify({ meetingName, joinPersonList: people('chenyn') }),
    })
    return (await response.json()) as { data: string }
  }
  const first = await plan('周会', 1)
  expect(await plan('周会（改）', 2)).toEqual(first)
  expect((await open(lin, first.data)).data.meetingName).toBe('周会（改）')
})

it('passes a meeting on to the successor when its host leaves the company', async () => {
  const { services, lin, chen, open, meetingId } = await openMeeting()
  const host = (await open(lin)).data.createId
  const successor = services.people.successorIdOf(host)
  services.people.leave(host)
  expect((await open(chen, meetingId)).data.createId).toBe(successor)
})

it('lists current meetings first, then the next ones, then past ones', async () => {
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
  expect(await names()).toEqual(['明天', '后天', '今早', '现在'])
  expect((await lin.get('/office/meeting/list?status=2&meetingType=2')).data.total).toBe(1)
})
