import { expect, it } from 'vitest'
import { openCompany } from '../testing'

const { services, as } = await openCompany()
const { people, chat } = services
const codeOf = (userName: string) => people.byUserName(userName).userCode

async function post(author: string, form: object) {
  const answer = await as(author).post('/businessCircle/add', { content: '合作', accessory: '', ...form })
  expect(answer).toMatchObject({ code: 1000 })
  return answer.data as string
}

/** Returns the users who see a post, in the list and by its id. */
async function readersOf(id: string, userNames: string[]) {
  const readers: string[] = []
  for (const userName of userNames) {
    const reader = as(userName)
    const isListed = (await reader.post('/businessCircle/queryList', { pageSize: 100 })).data.list.some(
      ({ repositoryId }: { repositoryId: string }) => repositoryId === id,
    )
    const { code } = await reader.get(`/businessCircle/getDetailById/${id}`)
    expect(code, userName).toBe(isListed ? 1000 : 1001)
    if (isListed) readers.push(userName)
  }
  return readers
}

// Tang is a friend in another company, Lu a visitor of the author's company. The author doesn't know Song.
chat.friends.befriend(codeOf('wujj'), [codeOf('tangym'), codeOf('linxm')])
const others = ['linxm', 'huangyt', 'tangym', 'lusq', 'songjn']

it.each([
  ['everybody', { scope: 1, userIdList: [codeOf('linxm')] }, others],
  ['colleagues', { scope: 2 }, ['linxm', 'huangyt']],
  ['friends', { scope: 3 }, ['linxm', 'tangym']],
  [
    'those chosen',
    { scope: 4, userIdList: ['tangym', 'huangyt', 'lusq'].map(codeOf) },
    ['huangyt', 'tangym', 'lusq'],
  ],
  ['nobody, though some were chosen before', { scope: 5, userIdList: [codeOf('linxm')] }, []],
])('shows a post for %s only to them', async (_, form, readers) => {
  const id = await post('wujj', form)
  expect(await readersOf(id, others)).toEqual(readers)
  expect(await readersOf(id, ['wujj'])).toEqual(['wujj'])
})

it('keeps one post when its edited form is resubmitted', async () => {
  const texts = ['求购手推车', '求购静音手推车两台'].map(content => ({ content, accessory: '', scope: 1 }))
  const form = as('wujj').lossyForm()
  for (const text of texts) await form.post('/businessCircle/add', text)
  const { list } = (
    await as('wujj').post('/businessCircle/queryList', { userId: people.byUserName('wujj').userId })
  ).data
  const contents = list.map(({ content }: { content: string }) => content)
  expect(texts.map(({ content }) => contents.includes(content))).toEqual([false, true])
})

it('shows posts to current friends, and removes posts of deleted accounts', async () => {
  const id = await post('zhaozx', { scope: 3 })
  expect(await readersOf(id, ['wujj', 'tangym'])).toEqual(['wujj'])
  chat.friends.unfriend(codeOf('zhaozx'), [codeOf('wujj')])
  chat.friends.befriend(codeOf('zhaozx'), [codeOf('tangym')])
  expect(await readersOf(id, ['wujj', 'tangym'])).toEqual(['tangym'])

  const open = await post('zhaozx', { scope: 1 })
  people.leave(people.byUserName('zhaozx').userId)
  await services.jobQueue.settle()
  expect(await readersOf(open, ['linxm', 'tangym'])).toEqual([])
})

it('counts likes, collections and views once per person, and says whose they are', async () => {
  const id = await post('linxm', { scope: 1 })
  const song = as('songjn')
  const like = () => song.post('/circleLike/v1/clickop', { businessId: id, userId: 'somebody else' })
  const collect = () => song.post(`/businessCircle/addCollect/${id}`)
  for (const set of [like, collect]) expect([(await set()).data, (await set()).data]).toEqual([1, 1])
  for (const seconds of [40, 25]) await song.get(`/businessCircle/getDetailById/${id}?viewTime=${seconds}`)
  const { data } = await song.get(`/businessCircle/getDetailById/${id}`)
  expect(data).toMatchObject({ likeCount: 1, collects: 1, viewCount: 1, createBy: '林小满' })
  expect(data.likeId && data.repositoryCollectId).toBeTruthy()
  const who = [{ userId: people.byUserName('songjn').userId, userName: '宋佳宁' }]
  expect(data.trepositoryViewBo).toMatchObject([{ ...who[0], viewTime: 65 }])
  expect((await as('xuhc').get(`/circleLike/v1/likeUserInfo/${id}`)).data).toMatchObject(who)
  expect((await as('xuhc').get(`/businessCircle/collectUserInfo/${id}`)).data).toMatchObject(who)

  expect((await song.del(`/circleLike/v1/unlike/${id}`)).data).toBe(0)
  expect((await song.del(`/businessCircle/cancelCollect/${id}`)).data).toBe(0)
  const after = (await song.get(`/businessCircle/getDetailById/${id}`)).data
  expect(after).toMatchObject({ likeId: '', likeCount: 0, repositoryCollectId: '', collects: 0 })
})

it('shows comments on a post only to its author', async () => {
  const id = await post('linxm', { scope: 1 })
  const song = as('songjn')
  const intent = { businessId: id, parentId: '', type: 1, content: '想报名试用', voucher: [] }
  const sent = await song.post('/comment/v1/reply', intent)
  expect(sent).toMatchObject({ code: 1000 })
  const comments = (userName: string) => as(userName).get(`/comment/v1/getInfoBybusinessId/${id}`)
  expect((await comments('linxm')).data).toMatchObject([{ content: '想报名试用' }])
  for (const other of ['chenyn', 'songjn']) expect(await comments(other)).toMatchObject({ code: 1001 })
  expect(services.access.canRead(sent.data, people.byUserName('chenyn'))).toBe(false)
  const countFor = async (userName: string) =>
    (await as(userName).get(`/businessCircle/getDetailById/${id}`)).data.commentCount
  expect([await countFor('linxm'), await countFor('songjn')]).toEqual([1, 0])
})

it('accepts posts with a text and up to nine files of this server, which only their author can delete', async () => {
  const [lin, song] = [as('linxm'), as('songjn')]
  const file = `/files/${'a'.repeat(32)}.jpg`
  const add = (form: object) =>
    lin.post('/businessCircle/add', { content: '合作', accessory: '', scope: 1, userIdList: [], ...form })
  expect(await add({ content: ' \n' })).toMatchObject({ code: 1001, msg: '文字内容不能为空' })
  expect(await add({ accessory: Array(10).fill(file).join() })).toMatchObject({ code: 1001 })
  expect(await add({ accessory: 'https://elsewhere.example/a.jpg' })).toMatchObject({ code: 1001 })
  const id = (await add({ accessory: `https://phones.example${file},${file}` })).data
  const mine = { userId: people.byUserName('linxm').userId }
  const { list } = (await song.post('/businessCircle/queryList', mine)).data
  expect(list[0]).toMatchObject({ repositoryId: id, accessory: `${file},${file}` })
  expect(list.every(({ createBy }: { createBy: string }) => createBy === '林小满')).toBe(true)

  expect(await song.del(`/businessCircle/delete/${id}`)).toMatchObject({ code: 1001 })
  expect(await lin.del(`/businessCircle/delete/${id}`)).toMatchObject({ code: 1000 })
  expect(await song.post('/circleLike/v1/clickop', { businessId: id })).toMatchObject({
    msg: '该动态已删除或您无权查看',
  })
})
