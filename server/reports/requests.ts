import { z } from 'zod'
import { listQuery, readJson } from '../http/responses'
import { dictionaries } from '../dictionaries/dictionaries'
import { attachments, day, requiredText, id, idOrNone, oneOf, text, maxTextLength } from '../http/fields'

export const reportTypeName = (type: string) =>
  dictionaries.get('work_type')!.find(({ dictCode }) => String(dictCode) === type)?.dictLabel ?? ''

/** Each receiver is a list of ids: the department's twice, then the person's. */
const receivers = z.array(z.array(idOrNone).length(3)).min(1).max(5000)

const answers = z.object({
  resultDetailList: z.array(z.object({ questionTitle: z.string(), result: z.string() })),
})
const formContent = text(maxTextLength).transform((value, context) => {
  const entries = z.array(answers).safeParse(value ? readJson(value) : [])
  if (!entries.success) context.addIssue('表单数据有误，请返回后重试')
  return JSON.stringify(entries.data ?? [])
})

export const reportForm = z.object({
  title: z.string().trim().min(4, '标题长度在4-25个字符之间').max(25, '标题长度在4-25个字符之间'),
  type: z.coerce.string().refine(type => reportTypeName(type), '请选择类型'),
  recipient: receivers,
  carbon: receivers,
  content: requiredText(maxTextLength),
  voucher: attachments.default([]),
  ctype: id.default('1'),
  /** 1 saves a draft, 2 submits. */
  operation: oneOf(1, 2),
  formContent,
})
export type ReportForm = z.output<typeof reportForm>

export const changedReportForm = reportForm.extend({ id })

export const reportsQuery = listQuery({
  type: id.optional(),
  selUser: z.array(id).max(5000).default([]),
  /** 1 submitted reports, 2 the user's drafts. */
  operation: oneOf(1, 2),
  startTime: day.optional(),
  endTime: day.optional(),
})
export type ReportsQuery = z.output<typeof reportsQuery>

export const answersForm = z.object({
  questionFormId: id,
  questionFormResultDetailList: z.array(z.object({ questionFormDetailId: id, result: z.string() })).max(200),
})

export const resultsQuery = listQuery({ questionFormId: id, createId: id.optional() })
