import { expect, it } from 'vitest'
import { noticesTo, openCompany } from '../testing'

const { services, as } = await openCompany()
const { people } = services
const idOf = (userName: string) => people.byUserName(userName).userId
const companyOf = (userName: string) => people.byUserName(userName).companyId!

const [type] = (await as('linxm').get('/university/universityTypeTree/0')).data
let count = 0
const formOf = (form: object = {}) => ({
  title: `第${++count}课`,
  content: '<p>开始</p>',
  status: '2',
  scope: 1,
  tab: '0',
  typeId: type.universityTypeId,
  ...form,
})
async function write(form: object = {}, author = 'linxm') {
  const sent = formOf(form)
  const { code, msg, data: id } = await as(author).post('/university/addUniversity', sent)
  expect(code, msg).toBe(1000)
  return { id: id as string, title: sent.title }
}
const titlesFor = async (userName: string, query: object = {}) =>
  (await as(userName).post('/university/queryList', { operation: 1, pageSize: 100, ...query })).data.list.map(
    ({ title }: { title: string }) => title,
  )
const open = (userName: string, id: string) => as(userName).get(`/university/getInfoById/${id}/0`)
const worksFor = async (reader: string, author: string, form: object = {}) =>
  (
    await as(reader).post('/university/pageMyPost', { userId: idOf(author), status: '2', ...form })
  ).data?.list.map(({ title }: { title: string }) => title)
const countsFor = async (reader: string, author: string) =>
  (await as(reader).get(`/university/myPostTotal?userId=${idOf(author)}`)).data

const others = ['chenyn', 'songjn', 'xiaomo', 'lusq']
it.each([
  ['everybody', { scope: 1 }, others],
  ['chosen companies', { scope: 2, authorizedUser: [companyOf('songjn')] }, ['songjn']],
  ['chosen persons', { scope: 3, authorizedUser: [idOf('chenyn')] }, ['chenyn']],
  ['nobody, as a draft', { scope: 1, status: '0' }, []],
])('shows an online class to %s as soon as it is saved', async (_, form, readers) => {
  const before = await Promise.all(others.map(userName => countsFor(userName, 'linxm')))
  const { id, title } = await write(form)
  const found: string[] = []
  for (const [index, userName] of others.entries()) {
    const isListed = (await titlesFor(userName)).includes(title)
    expect((await open(userName, id)).code, userName).toBe(isListed ? 1000 : 1001)
    expect((await worksFor(userName, 'linxm')).includes(title), userName).toBe(isListed)
    const { allNumber, essayNumber } = await countsFor(userName, 'linxm')
    const more = isListed ? 1 : 0
    expect([allNumber - before[index].allNumber, essayNumber - before[index].essayNumber]).toEqual([
      more,
      more,
    ])
    if (isListed) found.push(userName)
  }
  expect(found).toEqual(readers)
  expect(await worksFor('linxm', 'linxm', { operation: '' })).toContain(title)
})

it('notifies followers who may see a class, once', async () => {
  const noticesFor = (userName: string, title: string) =>
    noticesTo(services, userName).filter(notice => notice.title === title)
  const { id, title } = await write({ scope: 2, authorizedUser: [companyOf('chenyn')] })
  expect(noticesFor('chenyn', title)).toMatchObject([
    { description: 'must', msgType: 'UNIVERSITY_UPDATE', userName: '林小满', universityId: id },
  ])
  expect(noticesFor('xuhc', title)).toEqual([])
  const permissions = { universityId: id, type: 1, companyIds: [], userIds: [] }
  expect(await as('xuhc').post('/university/universityPermissionsEdit', permissions)).toMatchObject({
    code: 1001,
  })
  await as('linxm').post('/university/universityPermissionsEdit', permissions)
  await as('linxm').put('/university/updUniversity', { ...formOf(), title, universityId: id })
  expect([noticesFor('chenyn', title).length, noticesFor('xuhc', title).length]).toEqual([1, 1])
  expect(noticesFor('hejs', title)).toEqual([])
})

it('filters classes by industry, type, tab and followed authors', async () => {
  const { title } = await write({ tab: '1' }, 'songjn')
  const industry = { industryCode: type.industryCode, typeId: '' }
  expect(await titlesFor('huangyt', { ...industry, operation: 5 })).toContain(title)
  expect(await titlesFor('huangyt', { industryCode: '903', operation: 5 })).toEqual([])
  expect(await titlesFor('huangyt', { operation: 3 })).toEqual([])
  await as('huangyt').post('/universityExpert/concern', { beFollowedUserId: idOf('songjn') })
  expect(await titlesFor('huangyt', { operation: 3 })).toContain(title)
})

it('lists experts, and who follows whom', async () => {
  const experts = async (userName: string, query: object = {}) =>
    (await as(userName).post('/universityExpert/queryExpertList', { queryType: 0, ...query })).data.list
  const followsOf = async (queryType: 0 | 1, userName: string) =>
    (
      await as('hejs').get(
        `/universityExpert/queryConcernList?queryType=${queryType}&userId=${idOf(userName)}`,
      )
    ).data.list.map(({ expertName }: { expertName: string }) => expertName)
  const { industry } = (await as('songjn').get('/getInfo')).data.company
  expect(await experts('hejs', { industryCode: industry })).toMatchObject([
    { expertName: '宋佳宁', isConcern: 0 },
  ])
  const follow = { userId: 'somebody else', beFollowedUserId: idOf('songjn') }
  await as('hejs').post('/universityExpert/concern', follow)
  await as('hejs').post('/universityExpert/concern', follow)
  expect(await experts('hejs', { queryType: 1 })).toMatchObject([
    { expertName: '宋佳宁', isConcern: 1, followedCount: 2 },
  ])
  await write({ scope: 3, authorizedUser: [idOf('chenyn')] }, 'gaoyh')
  const author = expect.objectContaining({ userId: idOf('gaoyh') })
  expect(await experts('chenyn')).toContainEqual(author)
  expect(await experts('hejs')).not.toContainEqual(author)

  expect(await followsOf(1, 'songjn')).toEqual(['何嘉树', '黄雅婷'])
  expect(await followsOf(0, 'hejs')).toEqual(['宋佳宁'])

  const profile = { id: idOf('songjn'), introduction: '<p>采购十年</p>', assistantUserId: idOf('tangym') }
  await as('songjn').post('/universityExpert/expertUserEdit', profile)
  await as('hejs').post('/universityExpert/expertUserEdit', {
    ...profile,
    introduction: '别人写的',
    assistantUserId: '',
  })
  const { data } = await as('hejs').post(`/universityExpert/queryExpertUser?userId=${idOf('songjn')}`)
  expect(data).toMatchObject({ introduction: '<p>采购十年</p>', assistantUserName: '唐一鸣' })

  expect(data.hasLeft).toBe(false)

  people.leave(idOf('huangyt'))
  people.leave(idOf('songjn'))
  const left = await as('hejs').post(`/universityExpert/queryExpertUser?userId=${idOf('songjn')}`)
  expect(left.data).toMatchObject({ hasLeft: true })
  await services.jobQueue.settle()
  expect(await experts('hejs', { industryCode: industry })).toEqual([])
  expect(await followsOf(0, 'hejs')).toEqual([])
})
