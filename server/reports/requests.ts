import { z } from 'zod'
import { listQuery, readJson } from '../answers'
import { dictionaries } from '../dictionaries/entries'
import { attachments, day, filled, id, idOrNone, oneOf, text, maxTextLength } from '../fields'

/** What requests about reports have to look like. */

export const typeName = (type: string) =>
  dictionaries.get('work_type')!.find(({ dictCode }) => String(dictCode) === type)?.dictLabel ?? ''

/** Ids of department, department and person for each. */
const receivers = z.array(z.array(idOrNone).length(3)).min(1).max(5000)

const answers = z.object({
  resultDetailList: z.array(z.object({ questionTitle: z.string(), result: z.string() })),
})
const formContent = text(maxTextLength).transform((value, context) => {
  const entries = z.array(answers).safeParse(value ? readJson(value) : [])
  if (!entries.success) context.addIssue('表单数据有误，请返回后重试')
  return JSON.stringify(entries.data ?? [])
})

export const report = z.object({
  title: z.string().trim().min(4, '标题长度在4-25个字符之间').max(25, '标题长度在4-25个字符之间'),
  type: z.coerce.string().refine(type => typeName(type), '请选择类型'),
  recipient: receivers,
  carbon: receivers,
  content: filled(maxTextLength),
  voucher: attachments.default([]),
  ctype: id.default('1'),
  /** 1 keeps a draft, 2 submits. */
  operation: oneOf(1, 2),
  formContent,
})
export type ReportForm = z.output<typeof report>

export const changedReport = report.extend({ id })

export const search = listQuery({
  type: id.optional(),
  selUser: z.array(id).max(5000).default([]),
  /** 1 reports, 2 the user's drafts. */
  operation: oneOf(1, 2),
  startTime: day.optional(),
  endTime: day.optional(),
})
export type Search = z.output<typeof search>

export const filledForm = z.object({
  questionFormId: id,
  questionFormResultDetailList: z.array(z.object({ questionFormDetailId: id, result: z.string() })).max(200),
})

export const resultSearch = listQuery({ questionFormId: id, createId: id.optional() })
