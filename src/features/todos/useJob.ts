import { computed, ref } from 'vue'
import type { AttachmentItem } from '@/api/records/common'
import type { TodoStatus } from '@/api/records/todos'
import { editComingInfo, getUncomingInfo, updAgencyStatus } from '@/api/todos'
import { useAsyncAction } from '@/app/requests/asyncAction'
import { onRefused } from '@/app/navigation/pageStack'
import { useLoaded } from '@/app/requests/useLoaded'
import { looselyEqual } from '@/app/formatting/values'
import { useDraft } from '@/components/draft'
import { attachmentsOf } from '@/components/files/attachments'
import { useSignedIn } from '@/stores/signedIn'

/** One receiver's job in a to-do, with the form for the receiver's report and the sender's review. */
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
  const { running, run } = useAsyncAction((action: () => Promise<unknown>) => action())
  const { touch, merge, send, markSaved, confirmLeave, finish } = useDraft(
    form,
    () => running.value,
    draftName,
  )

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
    merge({ status, schedule, voucher: attachmentsOf(voucher), ...review })
    return answer.data
  })
  onRefused(reload)

  const isReceiver = computed(() => looselyEqual(job.value?.reciever, useSignedIn().user?.userId))

  /** The status follows the progress. Cancelled jobs stay cancelled. */
  function setProgress(schedule: number) {
    form.value.schedule = schedule
    const { status } = form.value
    if (job.value?.status !== 4 && (schedule || status === 3)) form.value.status = schedule === 100 ? 3 : 2
  }
  /** Status 3 (done) sets the progress to 100 %. Leaving it restores the saved progress. */
  function setStatus(status: TodoStatus) {
    if (status === 3) form.value.schedule = 100
    else if (form.value.status === 3) form.value.schedule = job.value!.schedule
    form.value.status = status
  }

  /** Submits the form. Untouched fields get their latest values, such as progress reported on another phone. */
  async function submitLatest(request: (sent: typeof form.value) => Promise<unknown>) {
    touch()
    await reload()
    const sent = { ...form.value }
    const answer = await send(() => request(sent))
    if (answer) markSaved(sent)
    return !!answer
  }
  const report = () =>
    submitLatest(({ voucher, ...sent }) => {
      const { content, tag, reciever, document, status: oldStatus, schedule: oldSchedule } = job.value!
      const current = { jobId, content, tag, reciever, document, oldStatus, oldSchedule }
      return editComingInfo({ ...current, ...sent, voucher: JSON.stringify(voucher) })
    })
  const review = () =>
    submitLatest(({ score, qualityScore, speedScore, accomplishExplain }) =>
      updAgencyStatus({ jobId: [jobId], status: 6, score, qualityScore, speedScore, accomplishExplain }),
    )

  return {
    form,
    job,
    loading,
    failed,
    reload,
    isReceiver,
    setProgress,
    setStatus,
    report,
    review,
    running,
    run,
    touch,
    confirmLeave,
    finish,
  }
}
