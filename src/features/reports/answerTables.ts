import type { FormContentEntry } from '@/api/records/reports'
import { jsonField } from '@/app/formatting/values'

/** Answers are stored as JSON, multiple choices as a list. */
export const answerText = (result?: string) =>
  [jsonField<string | string[]>(result, 'parse') ?? ''].flat().join()

export interface AnswerTable {
  /** The questions. */
  header: string[]
  rows: string[][]
}

export const toAnswerTable = ({ resultDetailList }: FormContentEntry): AnswerTable => ({
  header: resultDetailList.map(({ questionTitle }) => questionTitle),
  rows: [resultDetailList.map(({ result }) => answerText(result))],
})

export const toAnswerTables = (formContent?: string | null) =>
  (jsonField<FormContentEntry[]>(formContent, 'parse') ?? []).map(toAnswerTable)
