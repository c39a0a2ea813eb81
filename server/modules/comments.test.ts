import { expect, it } from 'vitest'
import { openCompany } from '../testing'

it('shows a thread to those who may read the record, and keeps each comment with its author', async () => {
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

it('stops words that may not be published, also between tags', async () => {
  const { as } = await openCompany()
  const check = (checkText: string) =>
    as('chenyn').post('/sensitive/workds/check', { checkText, checkType: '评论内容' })
  expect(await check('正常的话')).toMatchObject({ code: 1000 })
  expect(await check('<b>赌</b>博')).toMatchObject({ code: 1001, msg: '评论内容含有敏感词：赌博' })
})
