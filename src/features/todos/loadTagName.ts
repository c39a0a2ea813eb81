import { dataList } from '@/api/dictionaries'
import { labelOf } from '@/app/formatting/values'

/** Name of a to-do's category. To-dos from approvals may have a question type as their category. */
export async function loadTagName(tag: unknown) {
  const answers = tag ? await Promise.all(['job_tag', 'question_type'].map(dataList)) : []
  const entries = answers.flatMap(answer => answer?.rows ?? [])
  return labelOf(entries, tag, { status: 'dictCode', label: 'dictLabel' })
}
