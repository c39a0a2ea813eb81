import { expect, it } from 'vitest'
import { noticesTo, openCompany } from '../testing'

const { services, as, app } = await openCompany()
const { people, search } = services
const idOf = (userName: string) => people.byUserName(userName).userId
const departmentsOf = (...names: string[]) =>
  people.departments.ids({ companyId: people.byUserName('linxm').companyId, where: { name: names } })

const [type] = (await as('linxm').get('/repository/v2/repositoryTypeTree')).data
let count = 0
/** A form as the app sends it, with a unique title. */
const formOf = (form: object = {}) => ({
  title: `晨会纪要${++count}`,
  content: '<p>今天的安排</p>',
  status: '2',
  scope: 1,
  tab: '0',
  typeId: type.child[0].repositoryTypeId,
  accessory: '[]',
  surfacePlot: '',
  ...form,
})

async function write(form: object = {}, author = 'chenyn') {
  const sent = formOf(form)
  const { code, msg, data: id } = await as(author).post('/repository/v2/addRepository', sent)
  expect(code, msg).toBe(1000)
  return { id: id as string, title: sent.title }
}
const open = (userName: string, id: string, seconds = 0) =>
  as(userName).get(`/repository/v2/getInfoById/${id}/${seconds}`)
async function pass(id: string, auditor = 'mawj') {
  const { round } = (await open(auditor, id)).data
  return as(auditor).put(`/repository/v2/pass/${id}`, { round })
}
async function publish(form: object = {}, author = 'chenyn') {
  const article = await write(form, author)
  expect(await pass(article.id)).toMatchObject({ code: 1000 })
  return article
}
const listFor = async (userName: string, query: object = {}) => {
  const form = { operation: 1, pageSize: 100, ...query }
  const { data } = await as(userName).post('/repository/v2/queryList', form)
  // Articles are counted once, even if a user may read them for several reasons.
  expect(data.total, userName).toBe(data.list.length)
  return data
}
const titlesFor = async (userName: string, query: object = {}) =>
  (await listFor(userName, query)).list.map(({ title }: { title: string }) => title)

/** Whether the user finds an article in the list. Title suggestions and searches must have the same result. */
async function finds(userName: string, title: string) {
  const isListed = (await titlesFor(userName)).includes(title)
  const proposed = (await as(userName).post('/repository/v2/getTitleList', { title, operation: 1 })).data
  const found = await search.find(title, people.byUserName(userName), ['智库'])
  expect([proposed.includes(title), found.some(find => find.title === title)], userName).toEqual([
    isListed,
    isListed,
  ])
  return isListed
}

const others = ['zhaozx', 'sunrx', 'huangyt', 'songjn', 'lusq']
const all = { scope: 1 }
const group = { scope: 4, deptCode: departmentsOf('客户端组') }
const centre = { scope: 4, deptCode: departmentsOf('研发中心', '客户端组') }
const chosen = { scope: 2, authorizedUser: ['huangyt', 'songjn'].map(idOf) }

it.each([
  ['the company', all, ['zhaozx', 'sunrx', 'huangyt'], others],
  ['a department', group, ['zhaozx'], ['zhaozx']],
  ['a department and those below', centre, ['zhaozx', 'sunrx'], ['zhaozx', 'sunrx']],
  ['colleagues by name', chosen, ['huangyt'], ['huangyt']],
  ['the author', { scope: 3 }, [], []],
])('shows an article for %s only to them', async (_, scope, readers, openers) => {
  const { id, title } = await publish(scope)
  const found: string[] = []
  const opened: string[] = []
  for (const userName of others) {
    if (await finds(userName, title)) found.push(userName)
    const answer = await open(userName, id)
    if (answer.code === 1000) opened.push(userName)
    const isReader = readers.includes(userName) ? 1000 : 1001
    expect(!!answer.data?.isForeign).toBe(answer.code !== isReader)
    const { post, get } = as(userName)
    expect((await get(`/comment/v1/getInfoBybusinessId/${id}`)).code, userName).toBe(isReader)
    expect((await post('/like/v1/clickop', { businessId: id })).code, userName).toBe(isReader)
    expect((await get(`/like/v1/likeUserInfo/${id}`)).code, userName).toBe(isReader)
  }
  expect(found).toEqual(readers)
  // Articles for the whole company also open for other people with the link.
  expect(opened).toEqual(openers)
  expect(await finds('chenyn', title)).toBe(true)
  const page = await (await app.request(`/publicDetails?id=${id}`)).text()
  expect(page.includes('今天的安排')).toBe(scope === all)
})

it('publishes an article after the audit, if the auditor has read the current version', async () => {
  const mustRead = ['zhaozx', 'huangyt', 'sunrx'].map(idOf)
  const scope = { scope: 2, authorizedUser: mustRead.slice(0, 2), mustRead, mustComment: [idOf('huangyt')] }
  const { id, title } = await write({
    ...scope,
    title: '100%的覆盖率',
    sender: idOf('hejs'),
    audit: 'passed',
  })
  const card = { description: 'knowledgeBaseReview', repositoryId: id, title: encodeURIComponent(title) }
  for (const auditor of ['linxm', 'mawj'])
    expect(noticesTo(services, auditor)).toContainEqual({ ...card, status: 1 })
  expect(await finds('zhaozx', title)).toBe(false)
  expect(await open('zhaozx', id)).toMatchObject({ code: 1001 })

  const { round } = (await open('mawj', id)).data
  const { put, post } = as('mawj')
  expect(await as('chenyn').put(`/repository/v2/pass/${id}`, { round })).toMatchObject({ code: 1001 })
  expect(await post('/repository/v2/reject', { repositoryId: id, auditRemark: ' ', round })).toMatchObject({
    msg: '请输入原因',
  })
  await post('/repository/v2/reject', { repositoryId: id, auditRemark: '请写明范围', round })
  expect((await open('chenyn', id)).data).toMatchObject({ status: 5, auditRemark: '请写明范围' })

  const change = (title: string) =>
    as('chenyn').put('/repository/v2/updRepository', { ...formOf(scope), title, repositoryId: id })
  await change('覆盖率')
  const read = (await open('mawj', id)).data
  await change('测试的覆盖率')
  expect(await put(`/repository/v2/pass/${id}`, { round: read.round })).toMatchObject({
    msg: '内容已有变化，请刷新后重新审核',
  })
  // If an article changes during the audit, there is no further card: the last one opens the new text.
  expect(noticesTo(services, 'mawj').filter(({ repositoryId }) => repositoryId === id)).toHaveLength(2)
  expect(await pass(id)).toMatchObject({ code: 1000 })
  expect(await pass(id, 'linxm')).toMatchObject({ msg: '当前无需您审核，请刷新后查看' })

  const noticesFor = (userName: string) =>
    noticesTo(services, userName).filter(
      notice => notice.description === 'must' && notice.repositoryId === id,
    )
  expect(noticesFor('zhaozx')).toMatchObject([{ info: '请阅读《测试的覆盖率》' }])
  expect(noticesFor('huangyt')).toMatchObject([{ info: '请阅读并评论《测试的覆盖率》' }])
  expect(noticesFor('sunrx')).toEqual([])
  await change('新的覆盖率')
  expect(await finds('zhaozx', '测试的覆盖率')).toBe(false)
  await pass(id)
  expect(noticesFor('zhaozx')).toHaveLength(1)
})

it('keeps a version for each save, and hides unpublished ones from ordinary readers', async () => {
  const { id } = await write({ status: '0', scope: 1, content: '先别告诉别人', typeId: '' })
  expect((await open('chenyn', id)).data).toMatchObject({ status: 0, scope: 3 })
  expect(await open('mawj', id)).toMatchObject({ code: 1001 })
  const memos = (await as('chenyn').post('/repository/v2/pageStickyNote', { title: '别告诉' })).data.list
  expect(memos).toMatchObject([{ repositoryId: id, content: '先别告诉别人' }])

  for (const content of ['第一版', '第二版']) {
    await as('chenyn').put('/repository/v2/updRepository', { ...formOf({ content }), repositoryId: id })
    await pass(id)
  }
  await as('chenyn').put('/repository/v2/updRepository', {
    ...formOf({ content: '第三版' }),
    repositoryId: id,
  })
  const log = async (userName: string) =>
    (await as(userName).get(`/repository/v2/getHisByRepositoryId/${id}`)).data?.map(
      ({ content }: { content: string }) => content,
    )
  expect(await log('chenyn')).toEqual(['第三版', '第二版', '第一版', '先别告诉别人'])
  expect(await log('mawj')).toEqual(['第三版', '第二版', '第一版'])
  expect(await log('zhaozx')).toBeUndefined()
  await pass(id)
  await as('chenyn').put(`/repository/v2/bulkOffShelves/${id}`)
  expect(await log('zhaozx')).toBeUndefined()
  await as('chenyn').put(`/repository/v2/batchLaunch/${id}`)
  expect(await log('zhaozx')).toEqual(['第三版', '第二版', '第一版'])

  const few = { ...formOf({ content: '只给两个人' }), scope: 2, authorizedUser: [idOf('zhaozx')] }
  await as('chenyn').put('/repository/v2/updRepository', { ...few, repositoryId: id })
  await pass(id)
  await as('chenyn').put('/repository/v2/updRepository', {
    ...formOf({ content: '第四版' }),
    repositoryId: id,
  })
  await pass(id)
  expect(await log('hejs')).toEqual(['第四版', '第三版', '第二版', '第一版'])
})

it('keeps one article when its edited form is resubmitted', async () => {
  const first = formOf()
  const path = '/repository/v2/addRepository'
  const form = as('chenyn').lossyForm()
  const { data: id } = await form.post(path, first)
  await form.post(path, { ...first, title: '改过的晨会纪要' })
  const waiting = (await as('chenyn').post('/repository/v2/pageMyPost', { status: 1 })).data.list
  const titles = waiting.map(({ title }: { title: string }) => title)
  expect(titles).toContain('改过的晨会纪要')
  expect(titles).not.toContain(first.title)
  await pass(id)
  expect((await form.post(path, first)).msg).toBe('刚才已提交成功，请返回列表查看')
})

it('counts reads, likes and collections once per person', async () => {
  const { id, title } = await publish()
  const { post, del } = as('zhaozx')
  const entry = async () =>
    (await listFor('zhaozx')).list.find(({ repositoryId }: { repositoryId: string }) => repositoryId === id)
  const { unreadCount } = await listFor('zhaozx')
  expect(await entry()).toMatchObject({ isUnread: 0, viewCount: 1, likeId: '', repositoryCollectId: '' })
  await open('zhaozx', id)
  await open('zhaozx', id, 65)
  expect((await as('zhaozx').get(`/repository/v2/getInfoById/${id}/5?leaves=true`)).data).toBeNull()
  expect((await listFor('zhaozx')).unreadCount).toBe(unreadCount - 1)

  const like = () => post('/like/v1/clickop', { businessId: id, userId: idOf('hejs'), type: 2 })
  const collect = () => post(`/repository/v2/addCollect/${id}`)
  for (const mark of [like, collect]) expect([(await mark()).data, (await mark()).data]).toEqual([1, 1])
  expect(await entry()).toMatchObject({
    isUnread: 1,
    viewCount: 2,
    trepositoryViewBo: [{ userName: '赵子轩', viewTime: 70 }, { userName: '马文静' }],
    likeCount: 1,
    likeId: '1',
    collects: 1,
    repositoryCollectId: '1',
  })
  expect((await as('sunrx').get(`/like/v1/likeUserInfo/${id}`)).data).toMatchObject([{ userName: '赵子轩' }])
  expect(await titlesFor('zhaozx', { operation: 5 })).toContain(title)
  expect((await del(`/like/v1/unlike/${id}`)).data).toBe(0)
  expect((await del(`/repository/v2/cancelCollect/${id}`)).data).toBe(0)
  expect(await entry()).toMatchObject({ likeCount: 0, likeId: '', collects: 0, repositoryCollectId: '' })
})

it('shows who may read an article to its author, and to others when they share it', async () => {
  const { id } = await publish(chosen)
  const readers = { authorizedUser: [idOf('huangyt')], userInfos: [{ userName: '黄雅婷' }] }
  expect((await open('chenyn', id)).data).toMatchObject(readers)
  const { data } = await as('huangyt').get(`/repository/v2/getInfoById/${id}/0?sharing=true`)
  expect(data).toMatchObject({ ...readers, isUnread: 0 })
  expect((await open('huangyt', id)).data).not.toHaveProperty('userInfos')
})

it('sends the addresses of attached files only to users who may open them', async () => {
  const file = { uid: 1, name: '预算.csv', url: `/files/${'a'.repeat(32)}.csv`, type: 'csv' }
  const { id } = await publish({ accessory: JSON.stringify([file]) })
  const filesFor = async (userName: string) => {
    const [log] = (await as(userName).get(`/repository/v2/getHisByRepositoryId/${id}`)).data
    return [(await open(userName, id)).data, log].map(({ accessory }) => JSON.parse(accessory)[0])
  }
  const { url, ...named } = file
  expect(await filesFor('zhaozx')).toMatchObject([{ url }, { url }])
  expect(await filesFor('wujj')).toEqual([named, named])
})

it('changes either all of the selected articles or none', async () => {
  const [one, other] = [await publish({ scope: 3 }), await publish({ scope: 3 })]
  const { put, del } = as('chenyn')
  const states = async () =>
    Promise.all([one, other].map(async ({ id }) => (await open('chenyn', id)).data?.status))
  const both = `${one.id},${other.id}`
  expect(await put(`/repository/v2/batchLaunch/${both}`)).toMatchObject({ code: 1001 })
  await put(`/repository/v2/bulkOffShelves/${one.id}`)
  expect(await put(`/repository/v2/bulkOffShelves/${both}`)).toMatchObject({ code: 1001 })
  expect(await as('mawj').put(`/repository/v2/bulkOffShelves/${other.id}`)).toMatchObject({ code: 1001 })
  expect(await states()).toEqual([3, 2])
  await put(`/repository/v2/bulkSharing/${both}`)
  expect(await titlesFor('hejs')).toContain(other.title)
  const foreign = (await publish({}, 'hejs')).id
  expect(await del(`/repository/v2/delRepository/${both},${foreign}`)).toMatchObject({ code: 1001 })
  expect(await del(`/repository/v2/delRepository/${both}`)).toMatchObject({ code: 1000 })
  expect(await states()).toEqual([undefined, undefined])
  expect(await open('hejs', foreign)).toMatchObject({ code: 1000 })
})

it('filters articles by tab, type and title', async () => {
  const video = await publish({ tab: '1', typeId: type.child[1].repositoryTypeId })
  expect(await titlesFor('hejs', { operation: 7, typeId: type.repositoryTypeId })).toEqual([video.title])
  expect(await titlesFor('hejs', { typeId: type.child[0].repositoryTypeId })).not.toContain(video.title)
  expect(await titlesFor('hejs', { title: video.title.toUpperCase() })).toEqual([video.title])
  for (const [operation, scope] of Object.entries({ 2: 3, 3: 1, 4: 2, 6: 4 }))
    for (const article of (await listFor('linxm', { operation })).list) expect(article.scope).toBe(scope)
})

it.each([
  [{ title: ' ' }, '请输入文章标题'],
  [{ typeId: 'elsewhere' }, '该类别已不存在，请重新选择'],
  [{ scope: 2, authorizedUser: [] }, '请选择授权用户'],
  [{ scope: 4, deptCode: '' }, '请选择共享部门'],
  [{ videoLink: 'javascript:alert(1)' }, '视频链接须以https://开头'],
])('refuses %o', async (form, msg) => {
  expect(await as('chenyn').post('/repository/v2/addRepository', formOf(form))).toMatchObject({ msg })
})

it('shows spaces only to their members, but opens a single article for the members’ colleagues', async () => {
  const [space] = (await as('xuhc').get('/smarkSpace/list')).data.list
  const [{ spaceTypeTypeId: typeId }] = (await as('xuhc').get(`/smarkSpace/spaceTypeTree/${space.spaceId}`))
    .data
  const form = formOf({ typeId, spaceId: space.spaceId, mustRead: null })
  const list = async (userName: string) =>
    (
      await as(userName).post('/smarkSpace/queryList', { spaceId: space.spaceId, operation: 1 })
    ).data?.list.map(({ title }: { title: string }) => title)
  const { data: draft } = await as('xuhc').post('/smarkSpace/addRepository', { ...form, status: '0' })
  expect(await list('xuhc')).toContain(form.title)
  expect(await list('huangyt')).not.toContain(form.title)
  await as('xuhc').put('/smarkSpace/updRepository', { ...form, repositoryId: draft, scope: 3 })
  // The company's only auditor has written this article and may approve it.
  expect(await pass(draft, 'xuhc')).toMatchObject({ code: 1000 })
  expect(await list('huangyt')).toContain(form.title)
  expect(await list('songjn')).toBeUndefined()
  expect(await as('songjn').post('/smarkSpace/addRepository', form)).toMatchObject({ msg: '您不在该空间' })
  const openers = ['songjn', 'hejs', 'xiaomo', 'lusq']
  const codes = await Promise.all(openers.map(async userName => (await open(userName, draft)).code))
  expect(codes).toEqual([1000, 1000, 1001, 1001])
  expect(await titlesFor('huangyt')).not.toContain(form.title)
  const own = (await as('xuhc').post('/repository/v2/pageMyPost', { status: '2', scope: '' })).data.list
  expect(own).toMatchObject([{ repositoryId: draft, spaceId: space.spaceId }])
})

it('passes pending audits on to the successor when the last auditor leaves', async () => {
  const { id } = await write()
  const cards = (userName: string) =>
    noticesTo(services, userName).filter(({ repositoryId }) => repositoryId === id)
  people.leave(idOf('mawj'))
  await services.jobQueue.settle()
  expect(cards('zhoumy')).toEqual([])
  people.leave(idOf('linxm'))
  await services.jobQueue.settle()
  expect(cards('zhoumy')).toMatchObject([{ description: 'knowledgeBaseReview', status: 1 }])
  expect(await pass(id, 'zhoumy')).toMatchObject({ code: 1000 })
  const next = await write()
  expect(await pass(next.id, 'zhoumy')).toMatchObject({ code: 1000 })
})

it('passes shared articles of a leaver on to the successor, and still shows their author', async () => {
  const { services, as } = await openCompany()
  const [author, ...next] = ['sunrx', 'gaoyh', 'hejs'].map(name => services.people.byUserName(name))
  for (const [place, { userId }] of [author, next[0]].entries())
    services.people.accounts.change(userId, { superiorId: next[place].userId })
  const write = async (scope: number) =>
    (await as('sunrx').post('/repository/v2/addRepository', formOf({ scope, typeId }))).data as string
  const [{ child }] = (await as('sunrx').get('/repository/v2/repositoryTypeTree')).data
  const typeId = child[0].repositoryTypeId
  const [shared, own] = [await write(1), await write(3)]

  for (const [index, keeper] of ['gaoyh', 'hejs'].entries()) {
    await as(['sunrx', 'gaoyh'][index]).del('/sys/monitor/v1/online/logoutAndDel')
    const { get, put, post } = as(keeper)
    const { list } = (await post('/repository/v2/pageMyPost', { status: 1 })).data
    expect(list).toMatchObject([{ repositoryId: shared, senderName: '孙若溪（已离职）' }])
    expect((await get(`/repository/v2/getInfoById/${shared}/0`)).data).toMatchObject({ mayEdit: true })
    const form = formOf({ typeId, repositoryId: shared })
    expect((await put('/repository/v2/updRepository', form)).code).toBe(1000)
    expect((await get(`/repository/v2/getInfoById/${own}/0`)).code).toBe(1001)
  }
})

it('lets the successor of a member finish articles in a space without joining it', async () => {
  const { services, as } = await openCompany()
  const [{ spaceId }] = (await as('xuhc').get('/smarkSpace/list')).data.list
  const typesFor = (userName: string) => as(userName).get(`/smarkSpace/spaceTypeTree/${spaceId}`)
  const [{ spaceTypeTypeId: typeId }] = (await typesFor('xuhc')).data
  const form = formOf({ typeId, spaceId, mustRead: null })
  const { data: repositoryId } = await as('xuhc').post('/smarkSpace/addRepository', form)
  const [author, superior] = ['xuhc', 'songjn'].map(name => services.people.byUserName(name).userId)
  services.people.accounts.change(author, { superiorId: superior })
  services.people.leave(author)
  await services.jobQueue.settle()
  expect((await typesFor('songjn')).data[0].spaceTypeTypeId).toBe(typeId)
  const { put, post } = as('songjn')
  expect((await put('/smarkSpace/updRepository', { ...form, repositoryId })).code).toBe(1000)
  expect(await post('/smarkSpace/addRepository', form)).toMatchObject({ msg: '您不在该空间' })
})

it('lets the server start even if sample people have left', async () => {
  const { services } = await openCompany()
  services.db.exec(
    `delete from steps where name in ('knowledge base', 'class samples', 'audit card samples')`,
  )
  services.people.leave(services.people.byUserName('sunrx').userId)
  expect(() => services.migrations.run(services)).not.toThrow()
})

it('creates types of articles and an auditor for a new company', async () => {
  const newCompany = people.companies.insert(
    { companyCode: 'NEW', companyName: '新公司' },
    { companyId: '' },
  ).id
  const personId = people.accounts.get(idOf('xuhc'))!.personId
  const account = { personId, userName: 'founder', nickName: '创始人', deptId: '', postName: '管理员' }
  people.accounts.insert(account, { companyId: newCompany })
  services.migrations.run(services)
  const [first] = (await as('founder').get('/repository/v2/repositoryTypeTree')).data
  const { id, title } = await write({ typeId: first.repositoryTypeId }, 'founder')
  expect(await pass(id, 'founder')).toMatchObject({ code: 1000 })
  expect(await titlesFor('founder')).toEqual([title])
})
