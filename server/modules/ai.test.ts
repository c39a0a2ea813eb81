import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, expect, it } from 'vitest'
import type { Agent, AnswerEvent } from '../../src/api/records/ai'
import { formatDate } from '../../src/app/formatting/dates'
import { settings } from '../settings'
import { openCompany } from '../testing'

/**
 * A Wednesday at ten. The sample data has no work for weekends, and after midnight its current meeting is
 * yesterday's.
 */
const now = new Date('2025-03-05T10:00').getTime()
const { as, app, services } = await openCompany({ now: () => now })

/** Returns all events of a streamed answer. */
async function stream(path: string, userName: string, data: object, server = app) {
  const response = await server.request(`/api/cozeAgents/${path}`, {
    method: 'POST',
    headers: { Authorization: as(userName).token },
    body: JSON.stringify(data),
  })
  const text = await response.text()
  const events = [...text.matchAll(/^data: (.*)$/gm)].map(([, data]) => JSON.parse(data) as AnswerEvent)
  return { status: response.status, text, events, answer: events.at(-1) }
}

const helperOf = async (userName: string, name = '工作助手') =>
  ((await as(userName).get('/cozeAgents/myBotsList')).data as Agent[]).find(
    ({ botName }) => botName === name,
  )!

const ask = async (userName: string, content: string, more: object = {}) =>
  stream('chat', userName, { botId: (await helperOf(userName)).botId, content, ...more })

const historyOf = async (userName: string, botId: string, talkId: string) => {
  const { data } = await as(userName).get(`/cozeAgents/messageList/${botId}/${talkId}`)
  return data ? (JSON.parse(data.messageList).data as AnswerEvent[]) : []
}

it('answers only from records that the user may read', async () => {
  const { answer } = await ask('linxm', '会话列表的卡顿怎么样了？')
  expect(answer?.content).toContain('**会话列表卡顿排查**（工单，')
  expect(answer?.itemRetriever?.[0]).toMatchObject({
    document_name: '会话列表卡顿排查',
    content: expect.stringContaining('先找到原因'),
  })
  // A document is found by its name, and the result contains its text.
  const rooms = (await ask('gaoyh', '会议室一览里有哪些')).answer?.itemRetriever?.[0]
  expect(rooms).toMatchObject({ document_name: '会议室一览.csv', content: expect.stringContaining('长江厅') })
  // Only the people involved find reports and approvals.
  expect((await ask('linxm', '意向客户和出差申请')).answer?.content).toMatch(/市场部周报[^]*拜访启明医疗/)
  expect((await ask('wujj', '意向客户和出差申请')).answer?.content).not.toMatch(/市场部周报|拜访启明医疗/)
  // This user may read neither the work order nor the chat about it.
  expect((await ask('gaoyh', '会话列表的卡顿怎么样了？')).answer?.content).not.toContain('卡顿')
  expect((await ask('songjn', '陈一诺的电话')).answer?.content).toBe('没有找到相关内容')
  expect((await ask('gaoyh', '陈一诺的电话')).answer?.content).toContain('13800000003')
})

it('suggests questions that have results', async () => {
  const { list } = (await as('linxm').get('/cozeAgents/typeList?typeId=&pageSize=20')).data
  expect(list).toHaveLength(12)
  const empty: string[] = []
  for (const { botId } of list as Agent[]) {
    const { data } = await as('linxm').get(`/cozeAgents/detail/${botId}`)
    for (const content of JSON.parse(data).data.onboarding_info.suggested_questions)
      if (!(await ask('linxm', content, { botId })).answer?.itemRetriever?.length) empty.push(content)
  }
  expect(empty).toEqual([])
})

it('answers questions about different kinds of records, and names the right day', async () => {
  const dayAfter = (days: number) => formatDate(now + days * 86_400_000, 'YYYY-MM-DD')
  // Of several meetings, the answer names the one nearest to today.
  for (const days of [300, 1, -300])
    await as('linxm').post('/office/meeting/addOrUpd', {
      meetingName: '部门晨会',
      stime: `${dayAfter(days)} 09:30:00`,
    })
  const { list } = (await as('linxm').get('/cozeAgents/typeList?typeId=&pageSize=20')).data
  for (const [helper, content, first] of [
    ['会议帮手', '晨会是什么时候？', `部门晨会**（会议，${dayAfter(1)}）`],
    ['会议帮手', '周会是什么时候？', `客户端周会**（会议，${dayAfter(0)}）`],
    ['市场助手', '北辰制造的设备什么时候回访？', `回访设备运行情况**（拜访，${dayAfter(3)}）`],
    ['会议帮手', '明天有什么会议？', `部门晨会**（会议，${dayAfter(1)}）`],
    ['会议帮手', '明天有会吗？', `部门晨会**（会议，${dayAfter(1)}）`],
    ['会议帮手', '下次会议是什么时候？', `部门晨会**（会议，${dayAfter(1)}）`],
    ['会议帮手', '我的会议几点开始？', `客户端周会**（会议，${dayAfter(0)}）`],
    ['工单助手', '今天到期的工单有哪些？', `每日构建检查**（工单，${dayAfter(0)}）`],
    ['工单助手', '逾期的工单有哪些？', '（工单，'],
    ['产品助手', '会议平板多少钱？', '会议平板**（产品'],
    ['文件助手', '我的文件有哪些？', '新员工指南.txt**（文件，'],
    ['工作助手', '后天谁请假？', `**（审批，${dayAfter(2)}）`],
    ['财务助手', '大堂看板的订单签了吗？', `大堂看板**（订单，${dayAfter(-6)}）`],
    [
      '财务助手',
      `${dayAfter(-6).replace(/.*-(..)-(..)/, '$1月$2日')}的订单`,
      `大堂看板**（订单，${dayAfter(-6)}）`,
    ],
  ]) {
    const { botId } = (list as Agent[]).find(({ botName }) => botName === helper)!
    const { answer } = await ask('linxm', content, { botId })
    expect(answer?.content.split('\n')[2]).toContain(first)
  }
})

it('shows a conversation only to its user, and continues it', async () => {
  const { botId } = await helperOf('chenyn')
  const first = (await ask('chenyn', '预算')).answer!
  const conversationId = first.conversation_id
  await ask('chenyn', '压测', { conversationId })
  const entries = await historyOf('chenyn', botId, conversationId)
  expect(entries.map(({ type }) => type)).toEqual(['answer', 'question', 'answer', 'question'])
  expect(entries[1].content).toBe('压测')
  const [mine] = (await as('chenyn').get('/cozeAgents/myBotsList')).data
  expect(mine).toMatchObject({ botId, conversationId })

  // “谁呢？” continues the question before and gets the same results. The question about the 25th finds nothing.
  const answerTo = async (content: string) =>
    (await ask('chenyn', content, { conversationId })).answer?.content
  const tests = await answerTo('压测')
  expect(tests).toContain('找到')
  expect(await answerTo('谁呢？')).toBe(tests)
  expect(await answerTo('25号有什么会？')).toBe('没有找到相关内容')

  expect(await historyOf('linxm', botId, conversationId)).toEqual([])
  expect((await ask('linxm', '预算', { conversationId })).text).toContain('该会话不存在')
})

it('reads a document that comes with the question, if this server has stored it', async () => {
  const { fileName: path } = await upload('季度目标.txt', '华东区的签约目标是三百万')
  const fileUrl = `http://localhost${path}/${encodeURIComponent('季度目标.txt')}`
  const { answer } = await ask('linxm', '签约目标是多少', { fileUrl })
  expect(answer?.itemRetriever).toMatchObject([
    { document_name: '季度目标.txt', content: '华东区的签约目标是三百万' },
  ])
  const [, question] = await historyOf('linxm', (await helperOf('linxm')).botId, answer!.conversation_id)
  expect(JSON.parse(question.content)).toEqual([{ text: '签约目标是多少' }, { file_url: fileUrl }])

  const textOf = async (name: string, content: string) => {
    const { fileName } = await upload(name, content)
    return (await ask('linxm', 'Target', { fileUrl: `http://localhost${fileName}/${name}` })).answer!
  }
  expect((await textOf('a.pdf', smallPdf)).itemRetriever?.[0].content).toBe('Target 300')
  expect((await textOf('a.docx', 'no document')).content).toContain('无法读取文件')
  expect((await textOf('a.doc', 'no document')).content).toContain('请另存为 docx 格式')
  for (const fileUrl of ['https://example.com/secret.txt', 'http://localhost/files/../company.db'])
    expect((await ask('linxm', '签约', { fileUrl })).events).toEqual([])

  // Later questions find records, although the document has more of their words.
  const { conversation_id: conversationId } = await textOf('周报.txt', 'Target: 逾期的工单两天内处理')
  const { answer: next } = await ask('linxm', '逾期的工单有哪些？', { conversationId })
  expect(next?.content).toContain('每日构建检查')
})

const smallPdf = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>endobj
4 0 obj<</Length 41>>stream
BT /F 12 Tf 10 100 Td (Target 300) Tj ET
endstream endobj
5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj
trailer<</Root 1 0 R>>`

async function upload(name: string, content: string) {
  const { data } = await as('linxm').upload('/storage/v1/uploadAvatar', new File([content], name), {
    flag: '1001',
  })
  return { fileName: typeof data === 'string' ? data : (data.fileName as string) }
}

it('summarizes a chat for its members only', async () => {
  const userCode = (name: string) => services.people.byUserName(name).userCode
  const form = { type: 4, userCode: userCode('chenyn'), text: '总结' }
  const { events } = await stream('buildResult', 'linxm', form)
  expect(events.filter(({ created_at }) => created_at)).toHaveLength(2)
  expect(events.at(-1)?.content).toMatch(/共 \d+ 条消息，2 人参与[^]*列表卡顿/)

  const history = (name: string, other: string) =>
    as(name).get(`/cozeAgents/buildResultHistory?pageSize=10&pageNum=1&userCode=${userCode(other)}&groupId=`)
  expect((await history('linxm', 'chenyn')).data.list).toHaveLength(1)
  expect((await history('chenyn', 'linxm')).data.list).toEqual([])

  const group = services.chat.groups.list(userCode('linxm')).find(({ name }) => name === '客户端小组')!
  const ofGroup = { type: 4, groupId: group.groupID, text: '总结' }
  expect((await stream('buildResult', 'wujj', ofGroup)).status).toBe(200)
  expect((await stream('buildResult', 'gaoyh', ofGroup)).status).toBe(505)
  expect((await stream('buildResult', 'linxm', { ...form, endTime: '2020-01-01' })).status).toBe(505)
})

// ---- With a model

let modelRequest: { messages: { role: string; content: unknown }[] } | undefined
/** A model that never ends its answer to “很长”, and disconnects during its answer to “失败”. */
const model = createServer((request, response) => {
  let text = ''
  request.on('data', part => (text += part))
  request.on('end', () => {
    modelRequest = JSON.parse(text)
    const say = (content: string) =>
      response.write(`data: ${JSON.stringify({ choices: [{ delta: { content } }] })}\n\n`)
    say('第一句。')
    const question = JSON.stringify(modelRequest!.messages.at(-1))
    if (question.includes('失败')) return void setTimeout(() => response.destroy(), 50)
    if (question.includes('很长')) return
    say('第二句。')
    response.end('data: [DONE]\n\n')
  })
})
model.listen(0, '127.0.0.1')
await once(model, 'listening')
afterAll(() => {
  model.closeAllConnections()
  model.close()
})
const modelServiceUrl = `http://127.0.0.1:${(model.address() as AddressInfo).port}/v1/chat/completions`

it('sends the question, the conversation and the search results to the model, and streams its answer', async () => {
  let waited = 0
  const { as, app } = await openCompany({
    now: () => now + waited,
    settings: { ...settings, modelServiceUrl },
  })
  const [{ botId }] = (await as('linxm').get('/cozeAgents/myBotsList')).data as Agent[]
  const { token } = as('linxm')
  const post = (data: object) =>
    app.request('/api/cozeAgents/chat', {
      method: 'POST',
      headers: { Authorization: token },
      body: JSON.stringify({ botId, ...data }),
    })
  const eventsOf = async (response: Response) =>
    [...(await response.text()).matchAll(/^data: (.*)$/gm)].map(([, data]) => JSON.parse(data) as AnswerEvent)

  const events = await eventsOf(await post({ content: '卡顿' }))
  expect(events.map(({ content }) => content)).toEqual(['第一句。', '第二句。', '第一句。第二句。'])
  const conversationId = events[0].conversation_id
  expect(modelRequest?.messages[0].content).toContain('会话列表卡顿排查')

  // An answer that failed is not stored.
  expect(await eventsOf(await post({ content: '失败', conversationId }))).toMatchObject([
    { content: '第一句。' },
  ])

  const long = await post({ content: '很长', conversationId })
  const reader = long.body!.getReader()
  const piece = new TextDecoder().decode((await reader.read()).value)
  expect(modelRequest?.messages.slice(1)).toMatchObject([
    { role: 'user', content: '卡顿' },
    { role: 'assistant', content: '第一句。第二句。' },
    { role: 'user', content: '很长' },
  ])
  const { chat_id: chatId } = JSON.parse(piece.slice('data: '.length)) as AnswerEvent
  await as('chenyn').post('/cozeAgents/cancel', { conversationId, chatId })
  await as('linxm').post('/cozeAgents/cancel', { conversationId, chatId })
  const rest = new TextDecoder().decode((await reader.read()).value)
  expect(JSON.parse(rest.slice('data: '.length))).toMatchObject({
    content: '第一句。',
    created_at: expect.any(Number),
  })
  const history = await as('linxm').get(`/cozeAgents/messageList/${botId}/${conversationId}`)
  expect(JSON.parse(history.data.messageList).data).toHaveLength(4)

  // A user who leaves the page during the first answer finds the question again, and can stop the answer.
  const first = (await post({ content: '很长' })).body!.getReader()
  await first.read()
  const [{ conversationId: newest }] = (await as('linxm').get('/cozeAgents/myBotsList')).data as Agent[]
  expect(newest).not.toBe(conversationId)
  const left = (await as('linxm').get(`/cozeAgents/messageList/${botId}/${newest}`)).data
  const [running] = JSON.parse(left.messageList).data as AnswerEvent[]
  expect(running).toMatchObject({ type: 'question', content: '很长' })
  await as('linxm').post('/cozeAgents/cancel', { conversationId: newest, chatId: running.chat_id })
  while (!(await first.read()).done);
  const stopped = (await as('linxm').get(`/cozeAgents/messageList/${botId}/${newest}`)).data
  expect(JSON.parse(stopped.messageList).data[0]).toMatchObject({ type: 'answer', content: '第一句。' })

  // If the first question of a conversation fails, the previous conversation stays the current one.
  await eventsOf(await post({ content: '失败' }))
  const [{ conversationId: reached }] = (await as('linxm').get('/cozeAgents/myBotsList')).data as Agent[]
  expect(reached).toBe(newest)

  // Further questions are about the same document and the same search results.
  const { data } = await as('linxm').upload('/storage/v1/uploadAvatar', new File(['三百万'], 'a.txt'), {
    flag: '1001',
  })
  const about = { fileUrl: `http://localhost${data.fileName ?? data}/目标.txt`, conversationId }
  await eventsOf(await post({ content: '会话列表卡顿', ...about }))
  await eventsOf(await post({ content: '是谁在做', conversationId }))
  expect(modelRequest?.messages.at(-1)?.content).toBe('附件“目标.txt”：\n三百万\n\n是谁在做')
  expect(modelRequest?.messages[0].content).toMatch(/提问者是林小满。[^]*会话列表卡顿排查/)
  // An hour later these may be outdated, even if the conversation has gone on.
  for (const minutes of [30, 60]) {
    waited = minutes * 60_000
    await eventsOf(await post({ content: '是谁在做', conversationId }))
  }
  expect(modelRequest?.messages[0].content).not.toContain('会话列表卡顿排查')

  const several = await Promise.all(Array.from({ length: 4 }, () => post({ content: '很长' })))
  const types = several.map(({ headers }) => headers.get('Content-Type')).sort()
  expect(types).toEqual(['application/json', ...Array(3).fill('text/event-stream')])
})

it('stops writing the minutes of a meeting when the client disconnects', async () => {
  const { as, app } = await openCompany({ settings: { ...settings, modelServiceUrl } })
  const headers = { Authorization: as('linxm').token }
  const body = JSON.stringify({ contentText: '很长' })
  for (let time = 0; time < 4; time++) {
    const minutes = await app.request('/api/office/meeting/buildMeetingResult', {
      method: 'POST',
      headers,
      body,
    })
    expect(minutes.headers.get('Content-Type')).toBe('text/event-stream')
    await minutes.body!.cancel()
  }
})
