import { expect, it } from 'vitest'
import { openCompany } from '../testing'
import { migrations } from './chat'

it('stores only messages in the history that were really sent, and shows them to their readers only', async () => {
  const { services, as } = await openCompany()
  const [chen, lin, tang] = [as('chenyn'), as('linxm'), as('tangym')]
  const code = async (person: typeof chen) => (await person.get('/getInfo')).data.user.userCode
  const [from, to] = [await code(chen), await code(lin)]
  services.chat.threads.append({
    ID: 'message-1',
    from,
    to,
    conversationType: 'C2C',
    type: 'TIMCustomElem',
    payload: { data: '{"workflowTemplateName":"请假"}', description: 'approval', extension: '' },
  })
  const report = (sender: string) => ({
    request: JSON.stringify({ From_Account: sender, MsgKey: 'message-1' }),
  })
  expect((await lin.post('/imCallback/v1/syncIMInfo', report(from))).msg).toBe('只能同步自己的消息')
  expect((await lin.post('/imCallback/v1/syncIMInfo', report(to))).msg).toBe('消息不存在')
  expect((await chen.post('/imCallback/v1/syncIMInfo', report(from))).code).toBe(1000)

  const { data } = await lin.get(
    `/im/record/v1/list?toAccount=${from}&msgType=6&msgBody=${encodeURI('请假')}`,
  )
  expect(data).toMatchObject({ total: 1, isLastPage: true, list: [{ id: 'message-1', nickName: '陈一诺' }] })
  expect(JSON.parse(data.list[0].msgBody)).toEqual([
    {
      MsgType: 'TIMCustomElem',
      MsgContent: { Data: '{"workflowTemplateName":"请假"}', Desc: 'approval', Ext: '', Sound: '' },
    },
  ])
  expect((await tang.get(`/im/record/v1/list?toAccount=${from}`)).data.list).toEqual([])
  const [group] = services.chat.groups.list(from)
  expect((await tang.get(`/im/record/v1/list?groupId=${group.groupID}`)).msg).toBe('你不在该群聊中')
  expect((await tang.post(`/imSync/dissolveGroup/${group.groupID}`)).msg).toBe('只有群主可以解散群聊')
})

it('finds messages by kind and by their current text', async () => {
  const { services, as } = await openCompany()
  const { chat, people } = services
  const [from, to] = ['songjn', 'hejs'].map(name => people.byUserName(name).userCode)
  let messageCount = 0
  function say(element: object) {
    const draft = { ID: `message-${++messageCount}`, from, to, conversationType: 'C2C', ...element }
    const row = chat.threads.append(draft as Parameters<typeof chat.threads.append>[0])
    chat.history.addMessage(row)
    return row.id
  }
  const text = (words: string) => say({ type: 'TIMTextElem', payload: { text: words } })
  const notice = (description: string, data: object) =>
    say({ type: 'TIMCustomElem', payload: { description, extension: '', data: JSON.stringify(data) } })

  // Earlier versions could store messages without content.
  const damaged = say({ type: 'TIMTextElem', payload: {} })
  const discount = text('打 90% 的折扣')
  const link = text('看 https://example.com/Price')
  const photo = notice('yunPan', { fileName: '门店.JPG', filePath: '/files/1.JPG' })
  const file = notice('yunPan', { fileName: '报价.docx', filePath: '/files/2.docx', fileId: '' })
  const order = notice('workOrder', { title: '量尺寸', sendType: 1 })
  const approval = notice('approval', { workflowTemplateName: '出差' })
  const visit = notice('customVisit', { customerName: '启明医疗' })
  const place = notice('textLink', { link: 'iosamap://viewMap?poiname=星湖街 328 号&lat=1' })
  notice('customMsgZ', { msgText: '宋佳宁置顶了消息', type: 'msgStick' })

  const find = async (query: Record<string, string>, who = 'hejs', toAccount = from) => {
    const { data } = await as(who).get(`/im/record/v1/list?${new URLSearchParams({ toAccount, ...query })}`)
    return data.list.map(({ id }: { id: string }) => id)
  }
  const all = [place, visit, approval, order, file, photo, link, discount, damaged]
  expect(await find({})).toEqual(all)
  const kinds = ['1', '2', '3', '4', '5', '6'].map(msgType => find({ msgType }))
  expect(await Promise.all(kinds)).toEqual([
    [link, discount, damaged],
    [photo],
    [file],
    [link],
    [order],
    [approval],
  ])
  for (const [msgBody, found] of [
    ['%', [discount]],
    ['price', [link]],
    ['报价', [file]],
    ['fileName', []],
    ['量', [order]],
    ['星湖街', [place]],
    ['viewmap', []],
  ] as const)
    expect(await find({ msgBody })).toEqual(found)

  // After an update, searches also find text in notices that earlier versions ignored.
  services.db.exec(`update chat_entry set words = '' where kind > 4`)
  migrations['words of notices'](services)
  await services.jobQueue.settle()
  expect(await find({ msgBody: '启明' })).toEqual([visit])

  chat.threads.changeData(from, file, { fileName: '合同.docx' })
  chat.threads.recall(from, link)
  chat.threads.deleteForOneself(to, [photo])
  expect(await find({ msgBody: '报价' })).toEqual([])
  expect(await find({ msgBody: '合同' })).toEqual([file])
  expect(await find({ msgType: '4' })).toEqual([])
  expect(await find({ msgType: '2' })).toEqual([])
  expect(await find({ msgType: '2' }, 'songjn', to)).toEqual([photo])
})
