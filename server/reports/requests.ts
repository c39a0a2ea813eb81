import { z } from 'zod'
import { listQuery, readJson } from '../answers'
import { attachment } from '../attachments'
import { dictionaries } from '../dictionaries/entries'

/** What requests about reports have to look like. */

export const typeName = (type: string) =>
  dictionaries.get('work_type')!.find(({ dictCode }) => String(dictCode) === type)?.dictLabel ?? ''

const id = z.coerce.string().max(64)
const text = z
  .string()
  .nullish()
  .transform(value => value ?? '')
/** Ids of department, department and person for each. */
const receivers = z.array(z.array(id).length(3)).min(1)

const answers = z.object({
  resultDetailList: z.array(z.object({ questionTitle: z.string(), result: z.string() })),
})
const formContent = text.transform((value, context) => {
  const entries = z.array(answers).safeParse(value ? readJson(value) : [])
  if (!entries.success) context.addIssue('表单数据有误，请返回后重试')
  return JSON.stringify(entries.data ?? [])
})

export const report = z.object({
  title: z.string().trim().min(4, '标题长度在4-25个字符之间').max(25, '标题长度在4-25个字符之间'),
  type: z.coerce.string().refine(type => typeName(type), '请选择类型'),
  recipient: receivers,
  carbon: receivers,
  content: z.string().trim().min(1),
  voucher: z.array(attachment).max(500).default([]),
  ctype: id.default('1'),
  /** 1 keeps a draft, 2 submits. */
  operation: z.coerce.number().pipe(z.literal([1, 2])),
  formContent,
})
export type ReportForm = z.output<typeof report>

export const changedReport = report.extend({ id: id.min(1) })

const day = z.iso.date()
export const search = listQuery({
  type: id.optional(),
  selUser: z.array(id).default([]),
  /** 1 reports, 2 the user's drafts. */
  operation: z.coerce.number().pipe(z.literal([1, 2])),
  startTime: day.optional(),
  endTime: day.optional(),
})
export type Search = z.output<typeof search>

export const filledForm = z.object({
  questionFormId: id,
  questionFormResultDetailList: z.array(z.object({ questionFormDetailId: id, result: z.string() })).max(200),
})

export const resultSearch = listQuery({ questionFormId: id, createId: id.optional() })
