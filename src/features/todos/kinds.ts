import { dataList } from '@/api/dictionaries'
import { labelOf } from '@/app/values'

/** What the category of a to-do is called. Those of approvals may be kinds of questions. */
export async function nameOfTag(tag: unknown) {
  const answers = tag ? await Promise.all(['job_tag', 'question_type'].map(dataList)) : []
  const entries = answers.flatMap(answer => answer?.rows ?? [])
  return labelOf(entries, tag, { status: 'dictCode', label: 'dictLabel' })
}
