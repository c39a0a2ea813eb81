import { computed, ref } from 'vue'
import { addOrUpd, getDetail } from '@/api/meeting'
import { useLoaded } from '@/app/useLoaded'
import { useDraft } from '@/components/draft'
import { useRootStore } from '@/stores/root'
import type { Participant } from './meeting'

/** A meeting on its page, with what the user changes of it. */
export function useMeeting(id: string) {
  const form = ref({
    meetingName: '',
    remark: '',
    attachmentText: '',
    aiAttachmentText: '',
    joinPersonList: [] as Participant[],
  })
  const draft = useDraft(form)

  const { value: meeting, ...loaded } = useLoaded(async () => {
    const record = (await getDetail(id))?.data
    if (!record) return
    const { meetingName, remark, attachmentText, aiAttachmentText, participatesList } = record
    draft.renew({ meetingName, remark, attachmentText, aiAttachmentText, joinPersonList: participatesList })
    return record
  })

  const { user } = useRootStore()
  const isHost = computed(() => meeting.value?.createId === user?.userId)

  /** Sends what the user has changed: whole forms would overwrite what came meanwhile. */
  const save = (more: object = {}) => {
    const { own, before } = draft.changes()
    return addOrUpd({ meetingId: id, ...own, before, ...more })
  }

  /** Notes of a meeting that goes on are stored as soon as they are written. */
  async function saveNotes() {
    const { own, before } = draft.changes()
    const { remark } = own
    if (remark === undefined) return
    if (!(await addOrUpd({ meetingId: id, remark, before: { remark: before.remark } }))) return
    draft.stored({ remark })
    await loaded.reload()
  }

  return { form, draft, meeting, ...loaded, isHost, save, saveNotes }
}
