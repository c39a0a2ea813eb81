import { expect, it } from 'vitest'
import type { QuestionForm } from '../../src/api/records/reports'
import { openCompany } from '../testing'

const start = Date.parse('2026-03-02T09:00')
const { as, services } = await openCompany({ now: () => start })
const { db, people } = services
const lin = as('linxm')
const idOf = (userName: string) => people.byUserName(userName).userId
const period = { demandStartTime: '2026-03-02 10:00:00', demandEndTime: '2026-03-04 18:00:00' }
const article = { content: '<p>开始</p>', status: '2', scope: 1, tab: '0', accessory: '[]', surfacePlot: '' }
const typesOf = async (path: string) => (await lin.get(path)).data as Record<string, never>[]
const [{ universityTypeId }] = await typesOf('/university/universityTypeTree/1')
const [{ spaceId }] = (await lin.get('/smarkSpace/list')).data.list
const [{ spaceTypeTypeId }] = await typesOf(`/smarkSpace/spaceTypeTree/${spaceId}`)
const [{ questionFormId }] = await typesOf('/question/form/getQuestionFormByPost')
const { questionFormDetailList } = (await lin.get(`/question/form/getQuestionForm/${questionFormId}`))
  .data as QuestionForm
const answers = ['正常', ['开发'], '3', '', '']

/** Counts the records with the text, by kind. Revisions of articles are left out. */
const withText = (text: string) =>
  db
    .prepare(
      `select kind, count(*) as total from records
        where instr(data, ?) and kind <> 'article-revision' group by kind order by kind`,
    )
    .all(text)

// Other forms are tested in `server/modules/*.test.ts`.
it.each<[what: string, path: string, form: (text: string) => object]>([
  [
    'meeting',
    '/office/meeting/addOrUpd',
    meetingName => ({ meetingName, stime: '2026-03-02 15:00:00', joinPersonList: [{ id: idOf('chenyn') }] }),
  ],
  [
    'task',
    '/todos/v1/add',
    content => ({ ...period, content, sender: idOf('linxm'), reciever: idOf('chenyn') }),
  ],
  ['class', '/university/addUniversity', title => ({ ...article, title, typeId: universityTypeId })],
  [
    'article of a space',
    '/smarkSpace/addRepository',
    title => ({ ...article, title, spaceId, typeId: spaceTypeTypeId }),
  ],
  [
    'filled form',
    '/question/form/result/submit',
    text => ({
      questionFormId,
      questionFormResultDetailList: questionFormDetailList.map((question, index) => ({
        ...question,
        result: JSON.stringify(question.questionType === 4 ? text : answers[index]),
      })),
    }),
  ],
])('has one %s after a form was edited and submitted again', async (_, path, form) => {
  const { post } = lin.lossyForm()
  const { code, msg } = await post(path, form('弱网之前'))
  expect(code, msg).toBe(1000)
  const kept = withText('弱网之前')
  await post(path, form('弱网之后'))
  expect([withText('弱网之前'), withText('弱网之后')]).toEqual([[], kept])
  db.prepare("delete from records where instr(data, '弱网之后')").run()
})
