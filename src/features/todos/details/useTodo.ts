import { ref, shallowRef } from 'vue'
import type { AttachmentItem } from '@/api/records/common'
import type { AgencyJobItem, AgencyJobReceiver, TodoDetails } from '@/api/records/todos'
import { getUncomingInfo, getWorkorderReciever, workorderSave } from '@/api/todos'
import { usePageState } from '@/app/navigation/pageState'
import { useLoaded } from '@/app/requests/useLoaded'
import { looselyEqual } from '@/app/formatting/values'
import { useDraft } from '@/components/draft'
import { attachmentsOf } from '@/components/files/attachments'
import { loadTagName } from '../loadTagName'
import { contentTypeOf } from '../rules'

export type Todo = Omit<AgencyJobItem, 'id' | 'jobIds'> & { jobIds?: string[]; tagName?: string }

function toTodo(job: TodoDetails): Todo {
  const user = job.userList.find(({ userId }) => looselyEqual(userId, job.reciever))
  const receiver: AgencyJobReceiver = {
    jobId: job.jobId,
    reciever: job.reciever ?? '',
    status: job.status,
    schedule: job.schedule,
    recieverName: user?.nickName ?? '',
    recieverAvatar: user?.avatar ?? '',
  }
  return { ...job, agencyJobMergeVos: [receiver] } as unknown as Todo
}

type Fields = Pick<Todo, 'description' | 'document' | 'demandStartTime' | 'demandEndTime'>
const toForm = ({ description = '', document, demandStartTime, demandEndTime }: Fields) => ({
  description,
  document: attachmentsOf(document),
  demandStartTime,
  demandEndTime,
})

/**
 * A to-do with the form for its sender. It is loaded by the id of a receiver's job, or else taken from the list that
 * opened the page.
 */
export function useTodo(jobId: string, listedTodo: Todo | undefined, isSaving: () => boolean) {
  const form = ref({
    description: '',
    document: [] as AttachmentItem[],
    demandStartTime: '',
    demandEndTime: '',
  })
  const { touch, merge, send, markSaved, confirmLeave } = useDraft(form, isSaving, 'task')

  const { restored, persist } = usePageState<Todo>('task')
  const receivers = shallowRef<AgencyJobReceiver[]>([])
  /** In lists, to-dos may lack some receivers. With a `jobId`, only the receiver of that job is shown. */
  const loadReceivers = async (loadedTodo: Todo) =>
    !jobId && loadedTodo.recieverCount > loadedTodo.agencyJobMergeVos.length
      ? (await getWorkorderReciever({ jobIds: loadedTodo.jobIds }))?.data
      : loadedTodo.agencyJobMergeVos
  const selectedJobId = ref('')

  const { value: todo, ...loadState } = useLoaded(async () => {
    const answer = jobId ? await getUncomingInfo(jobId) : undefined
    const loadedTodo = jobId ? answer && toTodo(answer.data) : (restored ?? listedTodo)
    if (!loadedTodo?.agencyJobMergeVos) return
    if (!jobId) persist(loadedTodo)
    merge(toForm(loadedTodo))
    selectedJobId.value ||= loadedTodo.agencyJobMergeVos[0]?.jobId ?? ''
    const [tagName, allReceivers] = await Promise.all([
      loadTagName(loadedTodo.tag),
      loadReceivers(loadedTodo),
    ])
    if (!allReceivers) return
    receivers.value = allReceivers
    return { ...loadedTodo, tagName }
  }, 'asked')

  /** Loads the saved form, since the to-do may have been changed on another phone. */
  async function loadForm() {
    const answer = await getUncomingInfo(selectedJobId.value)
    return answer && toForm(answer.data)
  }

  async function save() {
    const sent = await send(async () => {
      const sent = { ...form.value }
      const document = JSON.stringify(sent.document)
      const contentType = contentTypeOf(sent.document)
      const changes = { ...sent, document, contentType, agencyJobMergeVos: undefined }
      return (await workorderSave({ ...todo.value!, ...changes })) && sent
    }, loadForm)
    if (!sent) return false
    markSaved(sent)
    if (!jobId) persist({ ...todo.value!, ...sent, document: JSON.stringify(sent.document) })
    return true
  }

  return { form, todo, ...loadState, receivers, selectedJobId, save, touch, confirmLeave }
}
