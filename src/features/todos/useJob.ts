import { computed, ref } from 'vue'
import type { AttachmentItem } from '@/api/records/common'
import type { TodoStatus } from '@/api/records/todos'
import { editComingInfo, getUncomingInfo, updAgencyStatus } from '@/api/todos'
import { useOneRun } from '@/app/oneRun'
import { onRefused } from '@/app/pageStack'
import { useLoaded } from '@/app/useLoaded'
import { looselyEqual } from '@/app/values'
import { useDraft } from '@/components/draft'
import { attachmentsOf } from '@/components/files/attachments'
import { useSignedIn } from '@/stores/signedIn'

/** One receiver's part in a to-do, and the form in which the receiver reports on it and the sender reviews it. */
export function useJob(jobId: string, draftName?: string) {
  const form = ref({
    status: 1 as TodoStatus,
    schedule: 0,
    voucher: [] as AttachmentItem[],
    score: 0,
    qualityScore: 0,
    speedScore: 0,
    accomplishExplain: '',
  })
  const { running, run } = useOneRun((action: () => Promise<unknown>) => action())
  const { touch, takeOver, send, stored, mayLeave, done } = useDraft(form, () => running.value, draftName)

  const {
    value: job,
    loading,
    failed,
    reload,
  } = useLoaded(async () => {
    const answer = await getUncomingInfo(jobId)
    if (!answer) return
    const { status, schedule, voucher, score, qualityScore, speedScore, accomplishExplain } = answer.data
    const review = { score, qualityScore, speedScore, accomplishExplain }
    takeOver({ status, schedule, voucher: attachmentsOf(voucher), ...review })
    return answer.data
  })
  onRefused(reload)

  const isReceiver = computed(() => looselyEqual(job.value?.reciever, useSignedIn().user?.userId))

  /** The state follows the progress; a cancelled job stays so. */
  function takeProgress(schedule: number) {
    form.value.schedule = schedule
    const { status } = form.value
    if (job.value?.status !== 4 && (schedule || status === 3)) form.value.status = schedule === 100 ? 3 : 2
  }
  /** What is done is done to 100 %; what is not is as far as it was. */
  function takeStatus(status: TodoStatus) {
    if (status === 3) form.value.schedule = 100
    else if (form.value.status === 3) form.value.schedule = job.value!.schedule
    form.value.status = status
  }

  /** Sends the form: what its user has not touched as it is now, such as progress from another phone. */
  async function sendNew(request: (sent: typeof form.value) => Promise<unknown>) {
    touch()
    await reload()
    const sent = { ...form.value }
    const answer = await send(() => request(sent))
    if (answer) stored(sent)
    return !!answer
  }
  const report = () =>
    sendNew(({ voucher, ...sent }) => {
      const { content, tag, reciever, document, status: oldStatus, schedule: oldSchedule } = job.value!
      const held = { jobId, content, tag, reciever, document, oldStatus, oldSchedule }
      return editComingInfo({ ...held, ...sent, voucher: JSON.stringify(voucher) })
    })
  const review = () =>
    sendNew(({ score, qualityScore, speedScore, accomplishExplain }) =>
      updAgencyStatus({ jobId: [jobId], status: 6, score, qualityScore, speedScore, accomplishExplain }),
    )

  return {
    form,
    job,
    loading,
    failed,
    reload,
    isReceiver,
    takeProgress,
    takeStatus,
    report,
    review,
    running,
    run,
    touch,
    mayLeave,
    done,
  }
}
