import { computed, ref, watch } from 'vue'
import { addOrUpd, getDetail } from '@/api/meeting'
import type { Meeting } from '@/api/records/meetings'
import { hideLoading, showLoading } from '@/app/toasts'
import { useAsyncAction } from '@/app/requests/asyncAction'
import { onBack, topPage, useLeave, usePage } from '@/app/navigation/pageStack'
import { useLoaded } from '@/app/requests/useLoaded'
import { wait } from '@/app/timing'
import { useDraft } from '@/components/draft'
import { useChatStore } from '@/stores/chat'
import { useSignedIn } from '@/stores/signedIn'
import type { Participant } from './meeting'

/** Time between reloads in ms. Meetings with thousands of people take the server longer. */
const pollInterval = ({ participatesList }: Meeting) => 10_000 + 20 * participatesList.length

/** A meeting with the user's unsaved changes. */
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
  const { value: loadedMeeting, ...loaded } = useLoaded(load, 'shown')
  const meeting = computed(() => loadedMeeting.value?.record)
  const page = usePage()
  // `load` doesn't merge, since an outdated response would bring back old notes. While the notes editor covers the page,
  // nothing is merged either: its text would then replace what others have added.
  watch(
    loadedMeeting,
    (answer, former) => answer && (!former || page === topPage()) && draft.merge(answer.fields),
    { flush: 'sync' },
  )
  const isVisible = () =>
    page === topPage() &&
    !document.hidden &&
    !useChatStore().isOffline &&
    // The page already shows that the user is no longer invited.
    loaded.failed.value !== 'gone'
  // Reloads regularly: others may change the meeting, and transcripts arrive later.
  watch(meeting, (now, _before, onCleanup) => {
    if (!now || (now.status === 2 && !now.awaitsWords)) return
    const polling = setInterval(() => isVisible() && loaded.reload(), pollInterval(now))
    onCleanup(() => clearInterval(polling))
  })

  const { user } = useSignedIn()
  const isHost = computed(() => meeting.value?.createId === user?.userId)

  /** After a lost response, the changes may be saved already. Saving them again would duplicate text. */
  let mayBeSaved = false
  /** Sends only the user's changes, so that those of others aren't overwritten. */
  async function save(otherFields: object = {}) {
    const request = () => {
      const { own, before } = draft.changes()
      return addOrUpd({ meetingId: id, ...own, before, ...otherFields })
    }
    const answer = await draft.send(request, mayBeSaved ? async () => (await load())?.fields : undefined)
    mayBeSaved = !answer
    return answer
  }

  async function sendNotes() {
    const { own, before } = draft.changes()
    const { remark } = own
    if (remark === undefined) return
    if (!(await addOrUpd({ meetingId: id, remark, before: { remark: before.remark } }))) return
    draft.markSaved({ remark })
    void loaded.reload()
  }
  let lastSave = Promise.resolve()
  /**
   * Waits for the save before, since the server would merge both with what others have written, and store the first text
   * twice. At most 3 s: its response may be lost.
   */
  const savedBefore = () => Promise.race([lastSave, wait(3000)])
  /** Saves the notes at once, without the other changes. */
  const saveNotes = () => (lastSave = savedBefore().then(sendNotes, sendNotes))

  const hasChanges = () => Object.keys(draft.changes().own).length > 0
  /** Saves the changes while the page stays open. Returns whether everything is saved. */
  async function saveChanges() {
    await savedBefore()
    const { own } = draft.changes()
    if (hasChanges() && !(await save())) return false
    draft.markSaved(own)
    return true
  }

  const leave = useLeave()
  const { running: leaving, run: saveAndLeave } = useAsyncAction(async () => {
    void showLoading()
    await saveChanges().finally(hideLoading)
    if (await draft.confirmLeave()) await leave()
  })
  /** When the user goes back, changes are saved without a question, unless that fails. */
  const saveOnBack = (isWanted = () => true) =>
    onBack(() => {
      if (leaving.value || !isWanted() || !hasChanges()) return false
      void saveAndLeave()
      return true
    })

  return { form, draft, meeting, ...loaded, isHost, save, saveNotes, saveChanges, saveOnBack }
}
