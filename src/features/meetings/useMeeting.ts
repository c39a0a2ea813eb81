import { computed, ref, watch } from 'vue'
import { addOrUpd, getDetail } from '@/api/meeting'
import type { Meeting } from '@/api/records/meetings'
import { hideLoading, showLoading } from '@/app/toasts'
import { useAsyncAction } from '@/app/requests/asyncAction'
import { onBack, topPage, useLeave, usePage } from '@/app/navigation/pageStack'
import { useLoaded } from '@/app/requests/useLoaded'
import { useDraft } from '@/components/draft'
import { useChatStore } from '@/stores/chat'
import { useSignedIn } from '@/stores/signedIn'
import type { Participant } from './meeting'

/** Milliseconds before the page looks again what has become of the meeting. With thousands it takes the server longer. */
const pauseOf = ({ participatesList }: Meeting) => 10_000 + 20 * participatesList.length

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

  async function load() {
    const record = (await getDetail(id))?.data
    if (!record) return
    const { meetingName, remark, attachmentText, aiAttachmentText, participatesList: joinPersonList } = record
    return { record, fields: { meetingName, remark, attachmentText, aiAttachmentText, joinPersonList } }
  }
  const { value: meeting, ...loaded } = useLoaded(async () => {
    const answer = await load()
    if (answer) draft.merge(answer.fields)
    return answer?.record
  }, 'shown')
  const page = usePage()
  const isSeen = () =>
    page === topPage() &&
    !document.hidden &&
    !useChatStore().isOffline &&
    // Whoever is no more invited has read so.
    loaded.failed.value !== 'gone'
  // Others hold it too, and words come when they are written down.
  watch(meeting, (now, _before, tidy) => {
    if (!now || (now.status === 2 && !now.awaitsWords)) return
    const looking = setInterval(() => isSeen() && loaded.reload(), pauseOf(now))
    tidy(() => clearInterval(looking))
  })

  const { user } = useSignedIn()
  const isHost = computed(() => meeting.value?.createId === user?.userId)

  /** The last answer got lost: what was sent may be stored, and would stand there twice. */
  let isUnsure = false
  /** Sends what the user has changed: whole forms would overwrite what came meanwhile. */
  async function save(more: object = {}) {
    const request = () => {
      const { own, before } = draft.changes()
      return addOrUpd({ meetingId: id, ...own, before, ...more })
    }
    const answer = await draft.send(request, isUnsure ? async () => (await load())?.fields : undefined)
    isUnsure = !answer
    return answer
  }

  /** Notes of a meeting that goes on are stored as soon as they are written. */
  async function saveNotes() {
    const { own, before } = draft.changes()
    const { remark } = own
    if (remark === undefined) return
    if (!(await addOrUpd({ meetingId: id, remark, before: { remark: before.remark } }))) return
    draft.markSaved({ remark })
    await loaded.reload()
  }

  const hasChanges = () => Object.keys(draft.changes().own).length > 0
  /** Stores what the user has changed, while the page stays. Yields whether all is stored. */
  async function store() {
    const { own } = draft.changes()
    if (hasChanges() && !(await save())) return false
    draft.markSaved(own)
    return true
  }

  const leave = useLeave()
  const { running: leaving, run: storeAndLeave } = useAsyncAction(async () => {
    void showLoading()
    await store().finally(hideLoading)
    if (await draft.confirmLeave()) await leave()
  })
  /** Whoever goes back has their changes stored without a question, unless that fails. */
  const storeOnBack = (isWanted = () => true) =>
    onBack(() => {
      if (leaving.value || !isWanted() || !hasChanges()) return false
      void storeAndLeave()
      return true
    })

  return { form, draft, meeting, ...loaded, isHost, save, saveNotes, store, storeOnBack }
}
