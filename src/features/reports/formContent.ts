import type { FormContentEntry } from '@/api/records/reports'
import { fileJson } from '@/app/values'

/** The question forms that were filled in with a report, in their order. */
export const entriesOf = (formContent?: string | null) =>
  fileJson<FormContentEntry[]>(formContent, 'parse') ?? []

/** An answer as people read it: it travels as JSON text, several choices as a list. */
export const answerText = (result?: string) =>
  [fileJson<string | string[]>(result, 'parse') ?? ''].flat().join()
