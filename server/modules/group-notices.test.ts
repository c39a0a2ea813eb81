import { expect, it } from 'vitest'
import { idempotencyHeader } from '../http/idempotency'
import { openCompany } from '../testing'

it('shows the newest notice of a group, which only its owner can publish and delete', async () => {
  const { services, as, app } = await openCompany()
  const { chat, people } = services
  const [lin, chen, tang] = ['linxm', 'chenyn', 'tangym'].map(as)
  const [owner, member] = ['linxm', 'chenyn'].map(name => people.byUserName(name).userCode)
  const groupId = 'notice-group'
  chat.groups.create(owner, { groupID: groupId, name: '周会', type: 'Work', memberIDs: [member] })
  const publish = (groupNotice: string, who = lin) => who.post('/im/notice', { groupId, groupNotice })
  const list = async (who = chen) =>
    (await who.get(`/im/notice/list?groupId=${groupId}&pageSize=10`)).data.list
  const texts = async () => (await list()).map((notice: { groupNotice: string }) => notice.groupNotice)
  const shown = () => chat.groups.get(member, groupId).notification

  expect((await publish('假的', chen)).msg).toBe('只有群主可以操作')
  expect((await publish('假的', tang)).msg).toBe('你不在该群聊中')
  for (const text of ['一', '二', '三']) expect((await publish(text)).code).toBe(1000)
  expect(await texts()).toEqual(['三', '二', '一'])
  expect((await tang.get(`/im/notice/list?groupId=${groupId}`)).msg).toBe('你不在该群聊中')

  const tips = () => {
    const count = `select count(*) as tips from chat_message where receiver = ? and type = 'TIMGroupTipElem'`
    return (services.db.prepare(count).get(groupId) as { tips: number }).tips
  }
  const tipCount = tips()
  const [third, second] = await list()
  expect(third).toMatchObject({ userName: '林小满' })
  expect((await chen.del(`/im/notice/${third.id}`)).msg).toBe('只有群主可以操作')
  expect((await lin.del(`/im/notice/${third.id}`)).code).toBe(1000)
  expect((await lin.del(`/im/notice/${third.id}`)).msg).toBe('公告不存在')
  expect(shown()).toBe('二')

  // Submits an edited form again after a lost response.
  const again = (text: string, sentAt: number) =>
    app.request('/api/im/notice', {
      method: 'POST',
      headers: { Authorization: lin.token, [idempotencyHeader]: `form;${sentAt};${sentAt}` },
      body: JSON.stringify({ groupId, groupNotice: text }),
    })
  for (const [index, text] of ['三', '四'].entries()) await again(text, index + 1)
  expect([shown(), await texts()]).toEqual(['四', ['四', '二', '一']])
  await lin.del(`/im/notice/${(await list())[0].id}`)

  expect((await publish(' ')).code).toBe(1001)
  expect([shown(), await texts()]).toEqual(['二', ['二', '一']])
  await lin.del(`/im/notice/${second.id}`)
  expect([shown(), await texts()]).toEqual(['一', ['一']])
  // Showing an older notice again adds no line to the chat.
  expect(tips()).toBe(tipCount + 2)
})
