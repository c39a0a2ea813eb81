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
  /** For single and multiple choice. */
  options?: string[]
}

export interface Form {
  title: string
  /** Job titles whose holders are offered the form. */
  posts: string[]
  questions: Question[]
}

/** Answers to a form, as readable texts. */
interface Result {
  questionFormId: string
  answers: { questionTitle: string; result: string }[]
}

function isValidAnswer({ questionType, options = [] }: Question, answer: unknown) {
  if (questionType === 2)
    return Array.isArray(answer) && answer.every(choice => options.includes(choice as string))
  if (typeof answer !== 'string') return false
  if (questionType === 1) return options.includes(answer)
  if (questionType === 3) return Number.isFinite(Number(answer))
  return questionType === 4 || day.safeParse(answer).success
}

/** Forms that people with certain job titles fill in for their reports. */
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

  /** Stores the answers, which are sent as JSON texts. They replace the result `formerId`, if set. */
  submit(
    user: SessionUser,
    questionFormId: string,
    submitted: { questionFormDetailId: string; result: string }[],
    formerId?: string,
  ) {
    const form = this.find(user, questionFormId)
    const answers = form.questions.map((question, index) => {
      const { questionTitle, isRequired } = question
      const text = submitted.find(
        ({ questionFormDetailId }) => questionFormDetailId === `${form.id}-${index + 1}`,
      )?.result
      const result = answerText(text)
      if (!result && isRequired) throw new Refused(`请填写${questionTitle}`)
      if (result && !isValidAnswer(question, readJson(text!))) throw new Refused(`${questionTitle}填写有误`)
      return { questionTitle, result }
    })
    if (formerId) this.results.remove(formerId)
    const origin = { companyId: user.companyId, ownerId: user.userId, createdAt: this.services.now() }
    return this.results.insert({ questionFormId, answers }, origin, formerId).id
  }

  /** Newest first. */
  resultsOf({ userId }: SessionUser, questionFormId: string, page: PageQuery) {
    const { list, total } = this.results.page(page, { ownerId: userId, where: { questionFormId } })
    return { list: list.map(({ answers }) => ({ questionFormResultDetailList: answers })), total }
  }
}

export const questionFormsOf = defineDomain(services => new QuestionForms(services))
