import type { QuestionForm, QuestionFormDetail } from '../../src/api/records/reports'
import type { SessionUser } from '../../src/api/records/session'
import { answerText } from '../../src/features/reports/answerTables'
import { Refused, readJson } from '../http/responses'
import type { Base } from '../base'
import { day } from '../http/fields'
import { Records, type PageQuery, type Stored } from '../storage/records'
import { defineDomain } from '../services'

interface Question extends Pick<QuestionFormDetail, 'questionTitle' | 'questionType'> {
  isRequired?: true
  /** For a choice. */
  options?: string[]
}

export interface Form {
  title: string
  /** Whom it is offered. */
  posts: string[]
  questions: Question[]
}

/** The answers to a form, as people read them. */
interface Result {
  questionFormId: string
  answers: { questionTitle: string; result: string }[]
}

/** Whether an answer that is not empty fits its question. */
function fits({ questionType, options = [] }: Question, answer: unknown) {
  if (questionType === 2)
    return Array.isArray(answer) && answer.every(choice => options.includes(choice as string))
  if (typeof answer !== 'string') return false
  if (questionType === 1) return options.includes(answer)
  if (questionType === 3) return Number.isFinite(Number(answer))
  return questionType === 4 || day.safeParse(answer).success
}

/** Forms that the people of some posts fill in with their reports. Whoever asks is the first argument. */
class QuestionForms {
  readonly forms
  private readonly results

  constructor(private readonly services: Base) {
    this.forms = new Records<Form>(services.db, 'question-form')
    this.results = new Records<Result>(services.db, 'question-result', { fields: ['questionFormId'] })
  }

  formsFor({ companyId, postName = '' }: SessionUser) {
    return this.forms
      .list({ companyId, isOldestFirst: true })
      .filter(({ posts }) => posts.includes(postName))
      .map(({ id, title }) => ({ questionFormId: id, title }))
  }

  private find({ companyId }: SessionUser, id: string) {
    const form = this.forms.get(id)
    if (form?.companyId !== companyId) throw new Refused('该表单已不存在')
    return form
  }

  get(user: SessionUser, id: string) {
    return this.show(this.find(user, id))
  }

  private show = ({ id, title, questions }: Stored<Form>): QuestionForm => ({
    questionFormId: id,
    title,
    questionFormDetailList: questions.map(
      ({ questionTitle, questionType, isRequired, options = [] }, index) => ({
        questionFormDetailId: `${id}-${index + 1}`,
        questionTitle,
        questionType,
        isRequired: isRequired ? 1 : 0,
        value: JSON.stringify(options.map(inputValue => ({ inputValue }))),
      }),
    ),
  })

  /** Keeps the answers to a form, or in place of `former` ones. They come as JSON text. */
  submit(
    user: SessionUser,
    questionFormId: string,
    given: { questionFormDetailId: string; result: string }[],
    former?: string,
  ) {
    const form = this.find(user, questionFormId)
    const answers = form.questions.map((question, index) => {
      const { questionTitle, isRequired } = question
      const text = given.find(
        ({ questionFormDetailId }) => questionFormDetailId === `${form.id}-${index + 1}`,
      )?.result
      const result = answerText(text)
      if (!result && isRequired) throw new Refused(`请填写${questionTitle}`)
      if (result && !fits(question, readJson(text!))) throw new Refused(`${questionTitle}填写有误`)
      return { questionTitle, result }
    })
    if (former) this.results.remove(former)
    const origin = { companyId: user.companyId, ownerId: user.userId, createdAt: this.services.now() }
    return this.results.insert({ questionFormId, answers }, origin, former).id
  }

  /** The user's own answers, the newest first. */
  resultsOf({ userId }: SessionUser, questionFormId: string, page: PageQuery) {
    const { list, total } = this.results.page(page, { ownerId: userId, where: { questionFormId } })
    return { list: list.map(({ answers }) => ({ questionFormResultDetailList: answers })), total }
  }
}

export const questionFormsOf = defineDomain(services => new QuestionForms(services))
