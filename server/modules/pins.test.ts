import { expect, it } from 'vitest'
import { openCompany } from '../testing'

it('shows a pinned message to the other members until they confirm it', async () => {
  const { services, as } = await openCompany()
  const { chat, people } = services
  const codes = ['linxm', 'chenyn', 'tangym'].map(name => people.byUserName(name).userCode)
  const [lin, chen, tang] = ['linxm', 'chenyn', 'tangym'].map(as)
  const [owner, member, stranger] = codes
  const fields = { groupID: 'pin-group', name: '置顶', type: 'Work' }
  chat.groups.create(owner, { ...fields, memberIDs: [member] })
  const say = (ID: string) =>
    chat.threads.append({
      ID,
      from: member,
      to: 'pin-group',
      conversationType: 'GROUP',
      type: 'TIMTextElem',
      payload: { text: ID },
    })
  say('first-message')
  say('second-message')

  const imId = 'pin-group'
  const pin = (who: typeof lin, ID: string, group = imId) =>
    who.post('/im/topMsg/addMsg', {
      topType: 1,
      imId: group,
      userCodes: [],
      content: JSON.stringify({ ID, payload: { text: '假的' } }),
    })
  const pinsOf = async (who: typeof lin, group = imId) =>
    (await who.upload('/im/topMsg/queryUnReadImTopMsg', new File([], ''), { imId: group })).data

  expect((await pin(lin, 'first-message')).code).toBe(1000)
  expect((await pin(chen, 'first-message')).msg).toBe('该消息已经置顶')
  expect((await pin(tang, 'second-message')).msg).toBe('消息不存在')
  expect((await pin(chen, 'second-message', 'other')).msg).toBe('消息不存在')
  expect((await pin(chen, 'second-message')).code).toBe(1000)

  const [second, first] = await pinsOf(lin)
  expect(first).toMatchObject({ createId: people.byUserName('linxm').userId, createBy: '林小满' })
  expect(JSON.parse(first.content)).toMatchObject({ ID: 'first-message', payload: { text: 'first-message' } })
  expect(await pinsOf(tang)).toEqual([])
  expect(await pinsOf(lin, '')).toEqual([])

  // After the other member has confirmed the pin, only the person who created it still sees it.
  for (const who of [lin, chen]) await who.post(`/imTopMsgRead/confirmReadTopMsg/${first.id}`)
  expect((await tang.post(`/imTopMsgRead/confirmReadTopMsg/${first.id}`)).msg).toBe('置顶消息不存在')
  expect((await pinsOf(chen)).map(({ id }: { id: string }) => id)).toEqual([second.id])
  expect((await pinsOf(lin)).at(-1)).toMatchObject({ id: first.id, nickNameList: ['陈一诺'] })
  const { data: all } = await chen.post('/im/topMsg/queryImTopMsgPage', { imId })
  expect(all.list.at(-1)).toMatchObject({ id: first.id, nickNameList: [] })

  expect((await chen.del(`/im/topMsg/${first.id}`)).msg).toBe('只能取消自己置顶的消息')
  expect((await lin.del(`/im/topMsg/${first.id}`)).code).toBe(1000)
  chat.threads.recall(member, 'second-message')
  expect(await pinsOf(chen)).toEqual([])
  expect((await chen.post('/im/topMsg/queryImTopMsgPage', { imId })).data).toEqual({ list: [], total: 0 })

  // New members see no messages from before they joined.
  say('third-message')
  await pin(chen, 'third-message')
  chat.groups.add(owner, imId, [stranger])
  expect(await pinsOf(tang)).toEqual([])

  // After chenyn has left, the owner can unpin the message.
  await chen.del('/sys/monitor/v1/online/logoutAndDel')
  const [third] = await pinsOf(lin)
  expect((await lin.del(`/im/topMsg/${third.id}`)).code).toBe(1000)
})

it('counts a mention of everyone only if it comes from the group’s owner', async () => {
  const { services } = await openCompany()
  const { chat, people } = services
  const [owner, member, other] = ['linxm', 'chenyn', 'tangym'].map(name => people.byUserName(name).userCode)
  chat.groups.create(owner, { groupID: 'call-group', name: '全员', type: 'Work', memberIDs: [member, other] })
  const call = (from: string, ID: string, atUserList: string[]) =>
    chat.threads.append({
      ID,
      from,
      to: 'call-group',
      conversationType: 'GROUP',
      type: 'TIMTextElem',
      payload: { text: '', atUserList },
    })
  call(member, 'call-one', ['everyone'])
  call(member, 'call-two', ['everyone', other])
  call(owner, 'call-three', ['everyone', other])
  const mentions = chat.threads.conversation(other, 'GROUPcall-group').groupAtInfoList
  expect(mentions.map(({ atTypeArray }) => atTypeArray)).toEqual([[1], [3]])
  chat.threads.recall(owner, 'call-three')
  expect(chat.threads.conversation(other, 'GROUPcall-group').groupAtInfoList).toHaveLength(1)
})
