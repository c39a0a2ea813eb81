import { ref, shallowRef } from 'vue'
import type { AttachmentItem } from '@/api/records/common'
import type { AgencyJobItem, AgencyJobReceiver, TodoDetails } from '@/api/records/todos'
import { getUncomingInfo, getWorkorderReciever, workorderSave } from '@/api/todos'
import { useKept } from '@/app/kept'
import { useLoaded } from '@/app/useLoaded'
import { looselyEqual } from '@/app/values'
import { useDraft } from '@/components/draft'
import { attachmentsOf } from '@/components/files/attachments'
import { nameOfTag } from '../kinds'
import { contentTypeOf } from '../rules'

export type Task = Omit<AgencyJobItem, 'id' | 'jobIds'> & { jobIds?: string[]; tagName?: string }

function taskOf(job: TodoDetails): Task {
  const person = job.userList.find(({ userId }) => looselyEqual(userId, job.reciever))
  const receiver: AgencyJobReceiver = {
    jobId: job.jobId,
    reciever: job.reciever ?? '',
    status: job.status,
    schedule: job.schedule,
    recieverName: person?.nickName ?? '',
    recieverAvatar: person?.avatar ?? '',
  }
  return { ...job, agencyJobMergeVos: [receiver] } as unknown as Task
}

type Fields = Pick<Task, 'description' | 'document' | 'demandStartTime' | 'demandEndTime'>
const fieldsOf = ({ description = '', document, demandStartTime, demandEndTime }: Fields) => ({
  description,
  document: attachmentsOf(document),
  demandStartTime,
  demandEndTime,
})

/** A to-do on its page, with what its sender changes of it: that of a job or, without an `id`, one from a list. */
export function useTask(id: string, given: Task | undefined, isSaving: () => boolean) {
  const form = ref({
    description: '',
    document: [] as AttachmentItem[],
    demandStartTime: '',
    demandEndTime: '',
  })
  const { touch, takeOver, send, stored, mayLeave } = useDraft(form, isSaving, 'task')

  const { kept, keep } = useKept<Task>('task')
  const receivers = shallowRef<AgencyJobReceiver[]>([])
  /** Lists have the first of thousands. Whoever comes from elsewhere sees the one that was asked for. */
  const receiversOf = async (found: Task) =>
    !id && found.recieverCount > found.agencyJobMergeVos.length
      ? (await getWorkorderReciever({ jobIds: found.jobIds }))?.data
      : found.agencyJobMergeVos
  /** Of the receiver whose part shows. */
  const activeJobId = ref('')

  const { value: task, ...loaded } = useLoaded(async () => {
    const answer = id ? await getUncomingInfo(id) : undefined
    const found = id ? answer && taskOf(answer.data) : (kept ?? given)
    if (!found?.agencyJobMergeVos) return
    if (!id) keep(found)
    takeOver(fieldsOf(found))
    activeJobId.value ||= found.agencyJobMergeVos[0]?.jobId ?? ''
    const [tagName, all] = await Promise.all([nameOfTag(found.tag), receiversOf(found)])
    if (!all) return
    receivers.value = all
    return { ...found, tagName }
  }, 'asked')

  /** The list may be older than what was saved on another phone. */
  async function loadFields() {
    const answer = await getUncomingInfo(activeJobId.value)
    return answer && fieldsOf(answer.data)
  }

  /** Yields whether the form is stored. */
  async function save() {
    const sent = await send(async () => {
      const sent = { ...form.value }
      const document = JSON.stringify(sent.document)
      const contentType = contentTypeOf(sent.document)
      const changes = { ...sent, document, contentType, agencyJobMergeVos: undefined }
      return (await workorderSave({ ...task.value!, ...changes })) && sent
    }, loadFields)
    if (!sent) return false
    stored(sent)
    if (!id) keep({ ...task.value!, ...sent, document: JSON.stringify(sent.document) })
    return true
  }

  return { form, task, ...loaded, receivers, activeJobId, save, touch, mayLeave }
}
