import { expect, it } from 'vitest'
import { openCompany } from '../testing'

it('keeps a history of what was really sent, for those who may read it', async () => {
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
  const copy = (sender: string) => ({
    request: JSON.stringify({ From_Account: sender, MsgKey: 'message-1' }),
  })
  expect((await lin.post('/imCallback/v1/syncIMInfo', copy(from))).msg).toBe('只能同步自己的消息')
  expect((await lin.post('/imCallback/v1/syncIMInfo', copy(to))).msg).toBe('消息不存在')
  expect((await chen.post('/imCallback/v1/syncIMInfo', copy(from))).code).toBe(1000)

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
