import type { Page, Request } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { dateFormats } from '../src/app/formatting/dates'
import { goBack, startApp, top } from './app'
import { openFlakyProxy } from './flakyProxy'
import { startFakeSpeech, fakeTranscript } from './fakeSpeech'

const speech = await startFakeSpeech()
const app = await startApp({ speechServiceUrl: speech.address })
afterAll(async () => {
  await app.close()
  speech.close()
})

const button = (phone: Page, name: string) => top(phone).getByRole('button', { name, exact: true })
const go = (phone: Page, path: string) =>
  phone.goto(new URL(`/subPackages/meeting/${path}`, phone.url()).href)

/** Asks the company server as someone. */
async function ask(userName: string, path: string, body?: BodyInit) {
  const Authorization = app.services.sessions.start(app.services.people.byUserName(userName).userId)
  const method = body === undefined ? 'GET' : 'POST'
  const answer = await fetch(`${app.url}/api/office/meeting/${path}`, {
    method,
    headers: { Authorization },
    body,
  })
  return (await answer.json()).data
}
const record = (userName: string, meetingId: string) => ask(userName, `detail/${meetingId}`)

/** The recordings, in the order in which people hear them. */
const soundsOf = (attachment: string) =>
  Promise.all(attachment.split(',').map(async address => (await fetch(address)).blob()))

/** How long a recording is, and when Chromium's microphone beeps in it: twice a second. */
async function beepsOf(phone: Page, sound: Blob) {
  const bytes = [...new Uint8Array(await sound.arrayBuffer())]
  return phone.evaluate(async bytes => {
    const heard = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(new Uint8Array(bytes).buffer)
    const samples = heard.getChannelData(0)
    const size = heard.sampleRate / 100
    const isLoud = Array.from({ length: Math.floor(samples.length / size) }, (_, index) =>
      samples.subarray(index * size, (index + 1) * size).some(value => Math.abs(value) > 0.1),
    )
    const beeps = isLoud.flatMap((loud, index) => (loud && !isLoud[index - 1] ? index / 100 : []))
    return { length: heard.duration, beeps }
  }, bytes)
}

/** Waits until so many seconds are recorded. A busy machine shows not every one. */
const recorded = (phone: Page, seconds: number) =>
  top(phone)
    .getByText(new RegExp(`当前录音时长：0:(0[${seconds}-9]|[1-5])`))
    .waitFor()

it('plans, records and writes down a meeting, whatever happens to the line and the app', async () => {
  // linxm plans it with chenyn and zhaozx.
  const lin = await app.phoneOf('linxm')
  await go(lin, 'create')
  await top(lin).getByPlaceholder('请输入会议主题').fill('发布评审')
  await top(lin).getByText('请选择开始时间').click()
  // In three minutes: everybody is reminded at once.
  const { yy, M, d, h, m } = dateFormats(Date.now() + 180_000)
  // Over an hour's end the minute lies far down its wheel, out of sight.
  for (const text of [`${yy}年`, `${M}月`, `${d}日`, `${h}时`, `${m}分`])
    await lin.getByText(text, { exact: true }).last().dispatchEvent('click')
  await lin.getByRole('button', { name: '确认' }).click()
  await top(lin).getByText('不提醒').click()
  await lin.getByRole('radio', { name: '5分钟', exact: true }).click()
  await button(lin, '添加参会人').click()
  for (const name of ['陈一诺', '赵子轩']) {
    await lin.getByPlaceholder('搜索姓名').fill(name)
    await lin.getByText(name, { exact: true }).last().click()
  }
  await lin.getByRole('button', { name: '确定(2)' }).click()
  await button(lin, '创建会议').click()

  const created = () =>
    app.services.db
      .prepare(`select id from records where kind = 'meeting' and data like '%发布评审%'`)
      .get() as { id: string } | undefined
  await expect.poll(created).toBeTruthy()
  const { id } = created()!
  for (const userName of ['linxm', 'chenyn', 'zhaozx']) {
    const { userCode } = app.services.people.byUserName(userName)
    const told = () =>
      app.services.db
        .prepare(`select count(*) as count from chat_message where receiver = ? and payload like ?`)
        .get(userCode, `%${id}%meeting_remind%`) as { count: number }
    await expect.poll(() => told().count).toBe(1)
  }

  // chenyn records it on a line that will fail, while the speech service is away.
  speech.isAway = true
  const line = await openFlakyProxy(Number(new URL(app.url).port))
  const chen = await app.phoneOf('chenyn', `http://127.0.0.1:${line.port}`)
  await go(chen, `meetingStart?id=${id}&maxDuration=2`)
  await button(chen, '会议开始').click()
  await chen.getByRole('button', { name: '是', exact: true }).click()
  await button(chen, '结束录音').waitFor()

  const zhao = await app.phoneOf('zhaozx')
  await go(zhao, `meetingStart?id=${id}`)
  await button(zhao, '开始录音').click()
  await zhao.getByText('当前正在录音，请等待其他人结束后在进行录音').waitFor()
  expect(await button(zhao, '结束录音').count()).toBe(0)

  await recorded(chen, 5)
  let uploads = 0
  await chen.route('**/uploadMeetingFile', route => {
    if (++uploads === 2) line.goOffline()
    return route.continue()
  })
  await button(chen, '结束录音').click()
  await button(chen, '重新上传').waitFor()
  expect((await record('linxm', id)).attachment.split(',')).toHaveLength(1)
  await chen.close()

  line.goOnline()
  const again = await chen.context().newPage()
  await again.goto(`http://127.0.0.1:${line.port}`)
  // Once all has arrived, others may record.
  await expect.poll(async () => (await record('linxm', id)).status).toBe(1)
  const sounds = await soundsOf((await record('linxm', id)).attachment)
  expect(sounds.length).toBeGreaterThan(2)
  // Nothing is missing in them, nor between them.
  const heard = await Promise.all(sounds.map(async sound => beepsOf(lin, sound)))
  let length = 0
  const times: number[] = []
  for (const sound of heard) {
    times.push(...sound.beeps.map(beep => length + beep))
    length += sound.length
  }
  for (const sound of heard.slice(0, -1)) expect(Math.round(sound.length)).toBe(2)
  const pauses = [...times, length].map((time, index) => time - (times[index - 1] ?? 0))
  expect(Math.max(...pauses)).toBeLessThan(0.8)

  // linxm ends it, after a question, for all who have it open.
  await go(lin, `meetingStart?id=${id}`)
  await button(lin, '结束会议').click()
  await lin.getByText('结束会议？所有人的会议都会结束').waitFor()
  await lin.getByRole('button', { name: '结束会议' }).last().click()
  await zhao.getByText('会议已结束').waitFor()
  expect(await button(zhao, '结束会议').count()).toBe(0)

  // The words come where they were waited for, as soon as the speech service is back.
  await go(lin, `meetingDetails?id=${id}`)
  const transcript = top(lin).getByRole('textbox', { name: '音频内容:' })
  const waiting = sounds.map((_, index) => `录音${index + 1}：等待语音识别，暂无文字`)
  await expect.poll(() => transcript.inputValue()).toBe(waiting.join('\n'))
  speech.isAway = false
  await ask('chenyn', `meetingRecordParse/${id}`, '')
  const words = (await Promise.all(sounds.map(fakeTranscript))).join('\n')
  await expect.poll(() => transcript.inputValue(), { timeout: 20_000 }).toBe(words)

  // linxm corrects the transcript and accepts the minutes.
  await transcript.fill('版本周五发布。由一诺通知客户。')
  await button(lin, 'AI整理').click()
  await lin.getByRole('button', { name: 'AI上传' }).click()
  await button(lin, '保存').click()
  await lin.getByText('修改成功').waitFor()

  await go(again, `meetingDetails?id=${id}`)
  await top(again).getByRole('heading', { name: '会议要点' }).waitFor()
  expect(await top(again).getByRole('textbox', { name: '音频内容:' }).inputValue()).toBe(
    '版本周五发布。由一诺通知客户。',
  )
  expect(await button(again, '保存').count()).toBe(0)

  const sun = await app.phoneOf('sunrx')
  await go(sun, `meetingDetails?id=${id}`)
  await sun.getByText('该会议不存在或您未参加').waitFor()
  expect(app.errors).toEqual([])
  line.close()
})

it('keeps what a memo has recorded when the app is closed in the middle, also without a line', async () => {
  const lin = await app.phoneOf('linxm')
  const memos = async () =>
    (await ask('linxm', 'list?status=2&meetingType=2')).list as { meetingId: string }[]
  const known = await memos()
  await go(lin, 'quickMeeting')
  await button(lin, '开始录音').waitFor()
  await lin.waitForLoadState('networkidle')
  // Whoever only looks leaves nothing behind.
  expect(await memos()).toEqual(known)
  await lin.context().route('**/addOrUpd', route => route.abort())
  await button(lin, '开始录音').click()
  await recorded(lin, 6)
  await lin.reload()
  await lin.getByText('录音已中断，已保存').waitFor()
  await lin.close()

  const again = await lin.context().newPage()
  await lin.context().unroute('**/addOrUpd')
  await again.goto(app.url)
  // After a failure the app waits for half a minute.
  const patient = { timeout: 60_000 }
  await expect.poll(async () => (await memos()).length, patient).toBe(known.length + 1)
  const attachment = async () => (await record('linxm', (await memos())[0].meetingId)).attachment as string
  await expect.poll(attachment, patient).not.toBe('')
  const [sound] = await soundsOf(await attachment())
  const { length } = await beepsOf(again, sound)
  expect(length).toBeGreaterThan(1)
})

it('begins to record after two requests, however much is stored', async () => {
  const form = { meetingName: '长会', stime: '2099-01-01 10:00' }
  const meetingId: string = await ask('linxm', 'addOrUpd', JSON.stringify(form))
  await ask('linxm', 'changeStatus', JSON.stringify({ meetingId, status: 1 }))
  for (let count = 0; count < 20; count++) {
    const files = new FormData()
    files.append('meetingId', meetingId)
    files.append('files', new File(['sound'], 'a.mp3'))
    await ask('linxm', 'uploadMeetingFile', files)
  }
  const lin = await app.phoneOf('linxm')
  await go(lin, `meetingStart?id=${meetingId}`)
  await button(lin, '开始录音').waitFor()
  // The page has read how long the stored sounds are.
  await lin.waitForLoadState('networkidle')
  const requests: string[] = []
  lin.on('request', request => requests.push(new URL(request.url()).pathname))
  await button(lin, '开始录音').click()
  await button(lin, '结束录音').waitFor()
  expect(requests.filter(path => path.startsWith('/api/') || path.startsWith('/files/'))).toEqual([
    `/api/office/meeting/detail/${meetingId}`,
    '/api/office/meeting/changeStatus',
  ])
  await recorded(lin, 1)
  await button(lin, '结束录音').click()
  await lin.getByText('所有录音上传完成').waitFor()

  // Who leaves before it has begun is not recorded.
  const status = (code: number) => (request: Request) => !!request.postData()?.includes(`"status":${code}`)
  let answer = () => {}
  await lin.route('**/changeStatus', route => (answer = () => void route.continue()), { times: 1 })
  const asked = lin.waitForRequest(status(3))
  await button(lin, '开始录音').click()
  await asked
  await goBack(lin)
  await top(lin).getByRole('tab', { name: '工作台' }).waitFor()
  const released = lin.waitForRequest(status(1))
  answer()
  await released
})

it('leaves a meeting once its notes are stored, and asks when the line is out', async () => {
  const form = { meetingName: '站会', stime: '2099-01-01 10:00' }
  const meetingId: string = await ask('linxm', 'addOrUpd', JSON.stringify(form))
  const lin = await app.phoneOf('linxm')
  await go(lin, `meetingStart?id=${meetingId}`)
  await top(lin).getByText('请填写内容').click()
  await top(lin).getByRole('textbox', { name: '正文' }).fill('改到周五')
  await lin.context().route('**/api/**', route => route.abort())
  await button(lin, '保存').click()
  await button(lin, '会议开始').waitFor()
  await goBack(lin)
  await lin.getByRole('button', { name: '继续编辑' }).click()
  await lin.context().unroute('**/api/**')
  await goBack(lin)
  await top(lin).getByRole('tab', { name: '工作台' }).waitFor()
  expect((await record('linxm', meetingId)).remark).toContain('改到周五')

  // So does the page to which the reminder leads, also when the user goes on to the meeting.
  const subject = top(lin).getByRole('textbox', { name: '主题：' })
  await go(lin, `meetingDetails?id=${meetingId}`)
  await subject.fill('晨会')
  await button(lin, '进入').click()
  await button(lin, '会议开始').waitFor()
  expect((await record('linxm', meetingId)).meetingName).toBe('晨会')
  await goBack(lin)
  await button(lin, '进入').waitFor()
  await subject.fill('晚会')
  await goBack(lin)
  await top(lin).getByRole('tab', { name: '工作台' }).waitFor()
  expect((await record('linxm', meetingId)).meetingName).toBe('晚会')

  // A transcript that is corrected once more after a lost answer does not stand twice.
  await ask('linxm', 'addOrUpd', JSON.stringify({ meetingId, attachmentText: '明天开回\n在三楼', status: 2 }))
  await go(lin, `meetingDetails?id=${meetingId}`)
  const transcript = top(lin).getByRole('textbox', { name: '音频内容:' })
  await transcript.fill('明天开会\n在三楼')
  await lin.route('**/addOrUpd', async route => {
    await route.fetch()
    await route.abort()
  })
  await button(lin, '保存').click()
  await lin.getByText('网络错误，请重试！').waitFor()
  await lin.unroute('**/addOrUpd')
  await transcript.fill('明天开会\n在四楼')
  await button(lin, '保存').click()
  await lin.getByText('修改成功').waitFor()
  expect((await record('linxm', meetingId)).attachmentText).toBe('明天开会\n在四楼')
})

it('keeps what others add to the notes while somebody writes, also when the app is reloaded meanwhile', async () => {
  const remark = '<p>周五开会</p>'
  const form = { meetingName: '周会', stime: '2099-01-01 10:00', remark }
  const meetingId: string = await ask('linxm', 'addOrUpd', JSON.stringify(form))
  const lin = await app.phoneOf('linxm')
  await go(lin, `meetingStart?id=${meetingId}`)
  await top(lin).getByText('周五开会').click()
  const text = top(lin).getByRole('textbox', { name: '正文' })
  await text.fill('周四开会')
  const added = { meetingId, remark: `${remark}<p>在三楼</p>`, before: { remark } }
  await ask('linxm', 'addOrUpd', JSON.stringify(added))
  await lin.reload()
  await text.getByText('周四开会').waitFor()
  await button(lin, '保存').click()
  await top(lin).getByText('在三楼').waitFor()
  expect((await record('linxm', meetingId)).remark).toBe('<p>周四开会</p><p>在三楼</p>')
})
