import { expect, it } from 'vitest'
import { openCompany } from '../testing'

it('shows key items only to their owner, pinned ones first', async () => {
  const { as, services } = await openCompany()
  const [chen, lin] = [as('chenyn'), as('linxm')]
  const add = async (content: string, source = 4) =>
    (await chen.post('/marked/key/v1/add', { content, source, priority: 2, accessory: null })).data
  const list = async (query = '', who = chen) =>
    (await who.get(`/marked/key/v1/list?${query}`)).data.list.map(
      ({ content }: { content: string }) => content,
    )

  const contract = await add('签合同', 3)
  const visit = await add('拜访客户')
  expect(await chen.post('/marked/key/v1/add', { content: ' ', source: 4 })).toMatchObject({ code: 1001 })
  await chen.put('/marked/key/v1/istop', { id: contract, operation: 1 })
  expect(await list('content=&label=&source=&status=0')).toEqual(['签合同', '拜访客户'])
  expect((await chen.get(`/marked/key/v1/getkeyinfo/${contract}`)).data).toMatchObject({
    sourceName: '聊天',
    isTop: 1,
    accessory: '',
  })

  await chen.put('/marked/key/v1/updateStatus', { id: visit, status: 2 })
  expect(await list('status=1')).toEqual(['签合同'])
  expect((await chen.get('/marked/key/v1/groupByStatus')).data).toContainEqual({ status: 2, total: 1 })

  expect(await list('', lin)).toEqual([])
  const found = async (userName: string) =>
    (await services.search.find('合同什么时候签', services.people.byUserName(userName))).map(
      ({ title }) => title,
    )
  expect(await found('chenyn')).toContain('签合同')
  expect(await found('linxm')).not.toContain('签合同')
  for (const answer of [
    lin.get(`/marked/key/v1/getkeyinfo/${visit}`),
    lin.put('/marked/key/v1/modifypriority', { id: visit, priority: 5 }),
    lin.del(`/marked/key/v1/remove/${visit}`),
  ])
    expect(await answer).toMatchObject({ code: 1001 })
  expect(await chen.del(`/marked/key/v1/remove/${visit}`)).toMatchObject({ code: 1000 })
  expect(await list()).toEqual(['签合同'])
})
