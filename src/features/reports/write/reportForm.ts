import type { FormContentEntry, Receiver, ReportDefaults, WorkReport } from '@/api/records/reports'
import type { AttachmentItem } from '@/api/records/common'
import { pathToId, peopleOf, type Organization } from '@/app/people/organization'
import { jsonField } from '@/app/formatting/values'
import { required, valid } from '@/components/fields/rules'

/** People are stored by their `userId`. */
export const blankReport = (title = '') => ({
  title,
  type: '',
  recipient: [] as string[],
  carbon: [] as string[],
  /** HTML. */
  content: '',
  voucher: [] as AttachmentItem[],
  formContent: [] as FormContentEntry[],
})
export type ReportForm = ReturnType<typeof blankReport>

export const formRules = {
  type: [required('请选择类型')],
  title: [
    required('请输入标题'),
    valid(title => title.trim().length >= 4 && title.trim().length <= 25, '长度在4-25个字符之间'),
  ],
  recipient: [required('请选择接收人')],
  carbon: [required('请选择抄送人')],
  content: [required('请填写内容')],
}

const idsOf = (receivers?: Receiver[] | null) => (receivers ?? []).map(receiver => receiver[2])

/** If the draft was submitted in the meantime, the server returns no recipients, and the form keeps its own. */
export function draftToForm(draft: WorkReport): Partial<ReportForm> {
  const { title, type, content, voucher } = draft
  const [recipient, carbon] = [draft.recipient, draft.carbon].map(idsOf)
  return {
    title,
    type,
    ...(recipient.length && { recipient }),
    ...(carbon.length && { carbon }),
    content,
    voucher,
    formContent: jsonField<FormContentEntry[]>(draft.formContent, 'parse') ?? [],
  }
}

export const defaultsToForm = ({ recipient, carbon, title, type }: ReportDefaults): Partial<ReportForm> => ({
  recipient: idsOf(jsonField<Receiver[]>(recipient, 'parse')),
  carbon: idsOf(jsonField<Receiver[]>(carbon, 'parse')),
  type: type ?? '',
  ...(title && { title }),
})

/** Converts selected people to the format of the server, in the order of the organization. */
export function toReceivers(tree: Organization, ids: readonly string[]): Receiver[] {
  const chosen = new Set(ids)
  return peopleOf(tree)
    .filter(({ id }) => chosen.has(id))
    .map(({ id, parentId }) => {
      const department = parentId || (pathToId(tree, id).at(-2)?.id ?? '')
      return [department, department, id]
    })
}
