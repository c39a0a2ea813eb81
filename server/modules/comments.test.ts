import { expect, it } from 'vitest'
import { noticesTo, openCompany } from '../testing'

it('lets people who may read a record also read its comments, and remove their own', async () => {
  const { services, as } = await openCompany()
  services.access.add('order', {
    find: id => (id === 'order-1' ? ['chenyn', 'linxm'] : undefined),
    read: (readers, { userName }) => readers.includes(userName),
    change: () => false,
  })
  const [chen, lin, colleague] = [as('chenyn'), as('linxm'), as('zhaozx')]
  const reply = (who: typeof chen, content: string, parentId = '') =>
    who.post('/comment/v1/reply', { businessId: 'order-1', type: 1, parentId, content, voucher: [] })
  const thread = async (who = chen) => (await who.get('/comment/v1/getInfoBybusinessId/order-1')).data

  const first = (await reply(chen, '请看一下')).data
  const answer = (await reply(lin, '好的', first)).data
  await reply(chen, '谢谢', answer)
  await reply(lin, '已完成')

  const [latest, question] = await thread()
  expect(latest).toMatchObject({ content: '已完成', commentatorName: '林小满' })
  expect(question.commentDetailInfo).toMatchObject([
    { content: '好的', commentatorName: '林小满' },
    { content: '谢谢', answeredName: '林小满' },
  ])

  expect(await thread(colleague)).toBeUndefined()
  expect(await reply(colleague, '插话', first)).toMatchObject({ code: 1001 })
  expect(await reply(chen, ' ')).toMatchObject({ code: 1001 })
  expect(await lin.del(`/comment/v1/remove/${first}`)).toMatchObject({ code: 1001 })
  expect(await chen.del(`/comment/v1/remove/${first}`)).toMatchObject({ code: 1000 })
  expect(await thread()).toHaveLength(1)
})

it('notifies the person who is answered, if that person may still read the record', async () => {
  const { services, as } = await openCompany()
  const readers = new Set(['chenyn', 'linxm', 'mawj'])
  services.access.add('order', {
    find: id => (id === 'order-1' ? readers : undefined),
    read: (readers, { userName }) => readers.has(userName),
    change: () => false,
    name: () => '订单',
  })
  const reply = async (userName: string, content: string, parentId = '', form = as(userName).lossyForm()) =>
    (await form.post('/comment/v1/reply', { businessId: 'order-1', parentId, content })).data as string
  const noticesFor = (userName: string) =>
    noticesTo(services, userName)
      .flatMap(({ description, replyText, remark }) =>
        description === 'commentReply' ? `${remark} ${replyText}` : [],
      )
      .sort()
  const everyone = () => ['chenyn', 'linxm', 'mawj'].map(noticesFor)

  const question = await reply('chenyn', '请看一下')
  await reply('chenyn', '急', question)
  const answer = await reply('linxm', '好的', question)
  // This answers the reply, not the first comment of the thread.
  await reply('mawj', '谢谢', answer)
  expect(everyone()).toEqual([['订单 好的'], ['订单 谢谢'], []])

  const lossy = as('mawj').lossyForm()
  await reply('mawj', '收到', question, lossy)
  await reply('mawj', '收到了', question, lossy)
  readers.delete('linxm')
  await reply('mawj', '内部价', answer)
  expect(everyone()).toEqual([['订单 好的', '订单 收到', '订单 收到了'], ['订单 谢谢'], []])
})

it('refuses forbidden words, also if they contain tags or look like one', async () => {
  const { as } = await openCompany()
  const check = (checkText: string) =>
    as('chenyn').post('/sensitive/workds/check', { checkText, checkType: '评论内容' })
  expect(await check('正常的话')).toMatchObject({ code: 1000 })
  for (const text of ['<b>赌</b>博', '一起<赌博>吧'])
    expect(await check(text), text).toMatchObject({ code: 1001, msg: '评论内容含有敏感词：赌博' })
})
