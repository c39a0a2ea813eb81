import { expect, it } from 'vitest'
import type { QuestionForm, ReportSummary } from '../../src/api/records/reports'
import { noticesTo, openCompany } from '../testing'

async function openOnThursday() {
  let now = new Date('2025-03-06T09:00').getTime()
  const { as, app, services } = await openCompany({ now: () => now })
  const to = (...names: string[]) =>
    names.map(name => {
      const { userId, dept } = services.people.byUserName(name)
      return [dept!.deptId, dept!.deptId, userId]
    })
  const report = (title: string, more: object = {}) => ({
    title,
    type: '301',
    recipient: to('linxm'),
    carbon: to('zhaozx'),
    content: '<p>已完成</p>',
    operation: 2,
    formContent: '[]',
    ...more,
  })

  function user(userName: string) {
    const phone = as(userName)
    return {
      ...phone,
      userId: services.people.byUserName(userName).userId,
      add: async (title: string, more: object = {}, { post } = phone as Pick<typeof phone, 'post'>) =>
        post('/report-logic/report/v1/add', report(title, more)),
      edit: (id: string, title: string, more: object = {}) =>
        phone.put('/report-logic/report/v1/edit', { id, ...report(title, more) }),
      open: (id: string) => phone.get(`/report-logic/report/v1/getInfo/${id}`),
      list: async (query: object = {}): Promise<ReportSummary[]> =>
        (
          await phone.post('/report-logic/report/v1/list', {
            operation: 1,
            selUser: [],
            pageSize: 99,
            ...query,
          })
        ).data.list,
    }
  }
  return { user, to, app, services, wait: (hours: number) => (now += hours * 3600_000) }
}

const titles = (list: ReportSummary[]) => list.map(({ title }) => title)

it('lists a report for its author and receivers, and counts readers and comments', async () => {
  const { user, to, services } = await openOnThursday()
  const [chen, lin, zhao, sun] = ['chenyn', 'linxm', 'zhaozx', 'sunrx'].map(user)
  const { data: id } = await chen.add('登录改版完成', { carbon: to('zhaozx', 'linxm') })
  const shown = async (reader: typeof chen) => titles(await reader.list()).includes('登录改版完成')
  expect(await Promise.all([chen, lin, zhao, sun].map(shown))).toEqual([true, true, true, false])

  // A colleague has forwarded the report's card to sunrx.
  for (const reader of [chen, lin, lin, sun]) expect((await reader.open(id)).data.nickName).toBe('陈一诺')
  const comment = await lin.post('/comment/v1/reply', { businessId: id, content: '很好' })
  expect(noticesTo(services, 'chenyn')).toContainEqual({
    description: 'commentReply',
    replyText: '很好',
    remark: '成果汇报',
  })
  await chen.post('/comment/v1/reply', { businessId: id, parentId: comment.data, content: '谢谢' })
  expect((await chen.list())[0]).toMatchObject({
    typeName: '日报',
    reporterName: '陈一诺',
    recipient: '林小满',
    carbon: '赵子轩,林小满',
    createTime: '2025-03-06 09:00:00',
    commentNumber: 2,
    browseNumber: 2,
  })
  // Users of other companies and visitors can't open the report.
  for (const name of ['hanxue', 'shenyue']) expect((await user(name).open(id)).code).toBe(1001)
  const guest = user('shenyue')
  expect((await guest.open((await guest.add('合作进展')).data)).data.nickName).toBe('沈悦')
  await zhao.del('/sys/monitor/v1/online/logoutAndDel')
  expect((await chen.list())[0].carbon).toBe('赵子轩（已离职）,林小满')
})

it('shows drafts only to their author, and refuses changes to submitted reports', async () => {
  const { user, to, services, wait } = await openOnThursday()
  const [chen, lin] = [user('chenyn'), user('linxm')]
  const { data: id } = await chen.add('支付联调记录', { operation: 1 })
  wait(1)
  await chen.add('晨会纪要整理')
  const drafts = () => chen.list({ operation: 2 })
  expect(titles(await drafts())).toEqual(['支付联调记录'])
  expect((await lin.open(id)).code).toBe(1001)
  expect((await lin.edit(id, '别人的草稿')).code).toBe(1001)

  wait(1)
  const notices = () =>
    ['linxm', 'zhaozx', 'chenyn'].flatMap(name =>
      noticesTo(services, name).filter(notice => notice.id === id),
    )
  expect(notices()).toEqual([])
  expect((await chen.edit(id, '支付联调完成', { carbon: to('zhaozx', 'linxm', 'chenyn') })).data).toBe(id)
  expect(notices()).toMatchObject(
    Array(2).fill({ title: '支付联调完成', typeName: '日报', reporterName: '陈一诺' }),
  )
  expect(await drafts()).toEqual([])
  const list = await lin.list({ selUser: [chen.userId], startTime: '2025-03-06', endTime: '2025-03-06' })
  expect(list.map(({ title, createTime }) => [title, createTime])).toEqual([
    ['支付联调完成', '2025-03-06 11:00:00'],
    ['晨会纪要整理', '2025-03-06 10:00:00'],
  ])
  expect((await chen.edit(id, '支付联调再改')).msg).toBe('该汇报已提交，不能再修改')
})

it('keeps one report when its edited form is resubmitted, until somebody has read it', async () => {
  const { user } = await openOnThursday()
  const [chen, lin] = [user('chenyn'), user('linxm')]
  const saving = chen.lossyForm()
  const { data: id } = await chen.add('支付联调', { operation: 1 }, saving)
  await chen.add('支付联调完成', {}, saving)
  await chen.add('支付联调全部完成', {}, saving)
  const written = { selUser: [chen.userId], startTime: '2025-03-06' }
  expect(await lin.list(written)).toMatchObject([{ id, title: '支付联调全部完成' }])
  expect(await chen.list({ operation: 2 })).toEqual([])
  await lin.open(id)
  expect(await chen.add('支付联调', {}, saving)).toMatchObject({ msg: '刚才已提交成功，请返回列表查看' })
})

it.each<[string, object, number]>([
  ['writers', { selUser: ['missing'] }, 0],
  ['a type', { type: '302' }, 0],
  ['days before', { endTime: '2025-03-05' }, 0],
  ['days after', { startTime: '2025-03-07' }, 0],
  ['nothing', { type: '', selUser: [] }, 1],
])('finds reports by %s', async (_, query, count) => {
  const { user } = await openOnThursday()
  await user('wujj').add('回归测试结果')
  const found = titles(await user('linxm').list(query)).filter(title => title === '回归测试结果')
  expect(found).toHaveLength(count)
})

it.each([
  [{ title: '三个字' }, '标题长度在4-25个字符之间'],
  [{ type: '999' }, '请选择类型'],
  [{ content: ' ' }, '请填写内容'],
  [{ carbon: [] }, '请填写抄送人'],
  [{ recipient: [['1', '1', 'missing']] }, '接收人中有人已离职，请重新选择'],
  [{ formContent: '{"a":1}' }, '表单数据有误，请返回后重试'],
])('refuses %o', async (wrong, message) => {
  const { user } = await openOnThursday()
  expect((await user('chenyn').add('客户端日报', wrong)).msg).toBe(message)
})

it('suggests the receivers of the last report for the next one', async () => {
  const { user, to } = await openOnThursday()
  const sun = user('sunrx')
  const defaults = async () => (await sun.post('/report-logic/report/v1/defaultData')).data
  expect(await defaults()).toBeNull()
  await sun.add('服务端周报', { type: '302', recipient: to('wujj') })
  await sun.add('还没有写完', { operation: 1 })
  expect(await defaults()).toEqual({
    type: '302',
    recipient: JSON.stringify(to('wujj')),
    carbon: JSON.stringify(to('zhaozx')),
  })
})

it('offers question forms by position, checks the answers, and shows them only to their author', async () => {
  const { user } = await openOnThursday()
  const chen = user('chenyn')
  const offered = async (userName: string) =>
    (await user(userName).get('/question/form/getQuestionFormByPost')).data.map(
      ({ title }: QuestionForm) => title,
    )
  expect(await offered('linxm')).toEqual(['研发日报数据', '版本质量'])
  expect(await offered('mawj')).toEqual(['行政日报数据'])

  const [{ questionFormId }] = (await chen.get('/question/form/getQuestionFormByPost')).data
  const form = (await chen.get(`/question/form/getQuestionForm/${questionFormId}`)).data as QuestionForm
  const submit = (...answers: unknown[]) =>
    chen.post('/question/form/result/submit', {
      ...form,
      questionFormResultDetailList: form.questionFormDetailList.map((question, index) => ({
        ...question,
        result: JSON.stringify(answers[index]),
      })),
    })
  expect((await submit('', ['开发'], '3', '', '')).msg).toBe('请填写进度')
  expect((await submit('很快', ['开发'], '3', '', '')).msg).toBe('进度填写有误')
  expect((await submit('正常', ['开发', '评审'], '3', '', '2025-03-31')).code).toBe(1000)

  const results = (createId: string) =>
    chen.get(
      `/question/reslut/getQuestionFormPageResult?questionFormId=${questionFormId}&createId=${createId}`,
    )
  const { pageList } = (await results(chen.userId)).data
  expect(
    pageList.list[0].questionFormResultDetailList.map(({ result }: { result: string }) => result),
  ).toEqual(['正常', '开发,评审', '3', '', '2025-03-31'])
  expect((await results(user('linxm').userId)).code).toBe(1001)
})

it('shows the beginning of long reports in lists', async () => {
  const { user } = await openOnThursday()
  const content = `<p>1 &lt; 2</p>${'<p>很长的汇报</p>'.repeat(2000)}`
  await user('chenyn').add('公司年度经营', { content })
  const [listed] = await user('linxm').list()
  expect(listed.content).toMatch(/^1 &lt; 2\n很长的汇报/)
  expect(listed.content.length).toBeLessThan(1000)
})

it('shows a report from another client on a web page that opens only once', async () => {
  const { user, app: company } = await openOnThursday()
  const picture = `/files/${'ab'.repeat(16)}.png`
  const content = `<p>季度数据</p><img src="http://10.0.0.9:5180${picture}"><script>alert(1)</script>`
  const { data: id } = await user('chenyn').add('公司季度经营', { ctype: '2', content })
  const { data: address } = await user('linxm').get(`/report-logic/report/v1/getWebPage/${id}`)
  const page = await company.request(address)
  const text = await page.text()
  expect(text).toContain('季度数据')
  // The picture's address is now relative, since phones may reach the server at different addresses.
  expect(text).toContain(`src="${picture}"`)
  // The page can't run scripts, and has no access to the app.
  expect(page.headers.get('Content-Security-Policy')).toMatch(/^sandbox (?!.*allow-(scripts|same-origin))/)
  expect(await (await company.request(address)).text()).toContain('页面已失效')
  expect((await user('hanxue').get(`/report-logic/report/v1/getWebPage/${id}`)).code).toBe(1001)
})
