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
const loadMeeting = (userName: string, meetingId: string) => ask(userName, `detail/${meetingId}`)

/** Loads the recordings of a meeting, in the order of playback. */
const loadRecordings = (attachment: string) =>
  Promise.all(attachment.split(',').map(async address => (await fetch(address)).blob()))

/** Returns the length of a recording, and when it beeps: Chromium's fake microphone does so twice a second. */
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

/** Waits until this many seconds are recorded. On a busy machine, the page skips some. */
const waitForRecording = (phone: Page, seconds: number) =>
  top(phone)
    .getByText(new RegExp(`当前录音时长：0:(0[${seconds}-9]|[1-5])`))
    .waitFor()

it('plans, records and transcribes a meeting in spite of connection failures and a restart', async () => {
  // linxm creates the meeting with chenyn and zhaozx.
  const lin = await app.phoneOf('linxm')
  await go(lin, 'create')
  await top(lin).getByPlaceholder('请输入会议主题').fill('发布评审')
  await top(lin).getByText('请选择开始时间').click()
  // The meeting starts in three minutes, so everybody is reminded at once.
  const { yy, M, d, h, m } = dateFormats(Date.now() + 180_000)
  // The minute may be out of sight on its wheel, so the option is clicked without scrolling.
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
    const reminderCount = () =>
      app.services.db
        .prepare(`select count(*) as count from chat_message where receiver = ? and payload like ?`)
        .get(userCode, `%${id}%meeting_remind%`) as { count: number }
    await expect.poll(() => reminderCount().count).toBe(1)
  }

  // chenyn records over a bad connection, while the speech service is down.
  speech.isAway = true
  const proxy = await openFlakyProxy(Number(new URL(app.url).port))
  const chen = await app.phoneOf('chenyn', `http://127.0.0.1:${proxy.port}`)
  await go(chen, `meetingStart?id=${id}&maxDuration=2`)
  await button(chen, '会议开始').click()
  await chen.getByRole('button', { name: '是', exact: true }).click()
  await button(chen, '结束录音').waitFor()

  const zhao = await app.phoneOf('zhaozx')
  await go(zhao, `meetingStart?id=${id}`)
  await button(zhao, '开始录音').click()
  await zhao.getByText('当前正在录音，请等待其他人结束后再进行录音').waitFor()
  expect(await button(zhao, '结束录音').count()).toBe(0)

  await waitForRecording(chen, 5)
  let uploads = 0
  await chen.route('**/uploadMeetingFile', route => {
    if (++uploads === 2) proxy.goOffline()
    return route.continue()
  })
  await button(chen, '结束录音').click()
  await button(chen, '重新上传').waitFor()
  expect((await loadMeeting('linxm', id)).attachment.split(',')).toHaveLength(1)
  await chen.close()

  proxy.goOnline()
  const again = await chen.context().newPage()
  await again.goto(`http://127.0.0.1:${proxy.port}`)
  // Others can record once all parts of the recording have arrived.
  await expect.poll(async () => (await loadMeeting('linxm', id)).status).toBe(1)
  const sounds = await loadRecordings((await loadMeeting('linxm', id)).attachment)
  expect(sounds.length).toBeGreaterThan(2)
  // No sound is missing in the recordings or between them.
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

  // linxm ends the meeting for everybody, after a confirmation.
  await go(lin, `meetingStart?id=${id}`)
  await button(lin, '结束会议').click()
  await lin.getByText('结束会议？所有人的会议都会结束').waitFor()
  await lin.getByRole('button', { name: '结束会议' }).last().click()
  await zhao.getByText('会议已结束').waitFor()
  expect(await button(zhao, '结束会议').count()).toBe(0)

  // The text replaces the placeholders as soon as the speech service works again.
  await go(lin, `meetingDetails?id=${id}`)
  const transcript = top(lin).getByRole('textbox', { name: '音频内容:' })
  const waiting = sounds.map((_, index) => `录音${index + 1}：等待语音识别，暂无文字`)
  await expect.poll(() => transcript.inputValue()).toBe(waiting.join('\n'))
  speech.isAway = false
  await ask('chenyn', `meetingRecordParse/${id}`, '')
  const words = (await Promise.all(sounds.map(fakeTranscript))).join('\n')
  await expect.poll(() => transcript.inputValue(), { timeout: 20_000 }).toBe(words)

  // linxm corrects the transcript and accepts the generated minutes.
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
  proxy.close()
})

it('keeps the recording of a memo when the app is closed before the upload', async () => {
  const lin = await app.phoneOf('linxm')
  const memos = async () =>
    (await ask('linxm', 'list?status=2&meetingType=2')).list as { meetingId: string }[]
  const earlierMemos = await memos()
  await go(lin, 'quickMeeting')
  await button(lin, '开始录音').waitFor()
  await lin.waitForLoadState('networkidle')
  // Opening the page does not create a memo.
  expect(await memos()).toEqual(earlierMemos)
  await lin.context().route('**/addOrUpd', route => route.abort())
  await button(lin, '开始录音').click()
  await waitForRecording(lin, 6)
  await lin.reload()
  await lin.getByText('录音已中断，已保存').waitFor()
  await lin.close()

  const again = await lin.context().newPage()
  await lin.context().unroute('**/addOrUpd')
  await again.goto(app.url)
  // After a failure, the app waits half a minute before it retries.
  const longTimeout = { timeout: 60_000 }
  await expect.poll(async () => (await memos()).length, longTimeout).toBe(earlierMemos.length + 1)
  const attachment = async () =>
    (await loadMeeting('linxm', (await memos())[0].meetingId)).attachment as string
  await expect.poll(attachment, longTimeout).not.toBe('')
  const [sound] = await loadRecordings(await attachment())
  const { length } = await beepsOf(again, sound)
  expect(length).toBeGreaterThan(1)
})

it('starts a recording with two requests, however many recordings there are', async () => {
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
  // The page has finished loading the lengths of the recordings.
  await lin.waitForLoadState('networkidle')
  const requests: string[] = []
  lin.on('request', request => requests.push(new URL(request.url()).pathname))
  await button(lin, '开始录音').click()
  await button(lin, '结束录音').waitFor()
  expect(requests.filter(path => path.startsWith('/api/') || path.startsWith('/files/'))).toEqual([
    `/api/office/meeting/detail/${meetingId}`,
    '/api/office/meeting/changeStatus',
  ])
  await waitForRecording(lin, 1)
  await button(lin, '结束录音').click()
  await lin.getByText('所有录音上传完成').waitFor()

  // If the user leaves before the recording starts, it is cancelled.
  const status = (code: number) => (request: Request) => !!request.postData()?.includes(`"status":${code}`)
  let answer = () => {}
  await lin.route('**/changeStatus', route => (answer = () => void route.continue()), { times: 1 })
  const started = lin.waitForRequest(status(3))
  await button(lin, '开始录音').click()
  await started
  await goBack(lin)
  await top(lin).getByRole('tab', { name: '工作台' }).waitFor()
  const cancelled = lin.waitForRequest(status(1))
  answer()
  await cancelled
})

it('leaves a meeting after its notes are saved, and asks if that fails', async () => {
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
  expect((await loadMeeting('linxm', meetingId)).remark).toContain('改到周五')

  // The details page also saves changes when the user leaves it or joins the meeting from there.
  const subject = top(lin).getByRole('textbox', { name: '主题：' })
  await go(lin, `meetingDetails?id=${meetingId}`)
  await subject.fill('晨会')
  await button(lin, '进入').click()
  await button(lin, '会议开始').waitFor()
  expect((await loadMeeting('linxm', meetingId)).meetingName).toBe('晨会')
  // The user goes back while the meeting starts. A question about recording would have no effect on this page.
  await lin.route('**/changeStatus', async route => {
    await goBack(lin)
    await route.continue()
  })
  await button(lin, '会议开始').click()
  await button(lin, '进入').waitFor()
  await lin.waitForTimeout(1000)
  expect(await lin.getByText('是否开启录音？').count()).toBe(0)
  await subject.fill('晚会')
  await goBack(lin)
  await top(lin).getByRole('tab', { name: '工作台' }).waitFor()
  expect((await loadMeeting('linxm', meetingId)).meetingName).toBe('晚会')

  // Correcting a transcript again after a lost response does not duplicate it.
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
  expect((await loadMeeting('linxm', meetingId)).attachmentText).toBe('明天开会\n在四楼')
})

it('merges notes that were added elsewhere while the user was writing, also after a reload', async () => {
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
  expect((await loadMeeting('linxm', meetingId)).remark).toBe('<p>周四开会</p><p>在三楼</p>')
})
