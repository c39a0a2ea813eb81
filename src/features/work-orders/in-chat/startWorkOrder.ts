import { watch } from 'vue'
import type { AttachmentItem } from '@/api/records/common'
import { formatDate } from '@/app/formatting/dates'
import { afterLast } from '@/app/files/fileNames'
import { hideLoading, showLoading } from '@/app/toasts'
import { codeToId, parseUserCode, type Organization } from '@/app/people/organization'
import { wait } from '@/app/timing'
import { TYPES, type ChatMessage } from '@/chat/client/types'
import { findNonFriends } from '@/chat/sending'
import { useChatStore } from '@/stores/chat'
import { useOrganizationStore } from '@/stores/organization'
import { useSignedIn } from '@/stores/signedIn'
import { titleOf } from '@/features/chat/messages/titleOf'
import { loadVoiceText } from '@/features/chat/messages/voice'
import type { ChatContext } from '@/features/chat/chatContext'
import { textToHtml, type NewWorkOrder, type WorkType } from '../form/newWorkOrder'

type People = Pick<ChatContext, 'isGroup' | 'members' | 'to' | 'conversation'>

/**
 * Returns the default assignees: the other person, or the other members of a group. If the organization doesn't
 * contain them, the user has to choose. In a chat with somebody from another company, only that person is possible.
 */
export function principalsOf(
  { isGroup, members, to, conversation }: People,
  tree: Organization,
  currentUser: { userCode: string; companyCode: string },
): Pick<NewWorkOrder, 'principal' | 'outsider' | 'fixed'> {
  const idsOf = (codes: string[]) => codes.map(code => codeToId(tree, code)).filter(Boolean)
  if (isGroup)
    return {
      principal: idsOf(members.map(({ userID }) => userID).filter(code => code !== currentUser.userCode)),
    }
  const { companyCode, userId } = parseUserCode(to)
  if (companyCode && companyCode !== currentUser.companyCode)
    return { principal: [userId], outsider: conversation?.userProfile?.nick || to }
  const principal = idsOf([to])
  return { principal, fixed: principal.length > 0 }
}

/** The server's limit in characters. Longer texts become the description, and their start the title. */
const maxTitleLength = 500

/** Opens the form for a new work order with a text from the chat. */
export async function startWorkOrder(chat: ChatContext, work: Omit<NewWorkOrder, 'principal'>) {
  const { isOffline } = useChatStore()
  // The members of a group are still loading when its page opens.
  if (chat.isGroup && !chat.members.length && !isOffline) {
    void showLoading()
    await Promise.race([
      new Promise(resolve => watch(() => chat.members, resolve, { once: true })),
      wait(2000),
    ]).finally(hideLoading)
  }
  const defaultPrincipals = principalsOf(chat, useOrganizationStore().organizationList, useSignedIn().user!)
  // People from other companies only accept work orders from friends. For strangers, the user has to choose an
  // assignee. Offline, this can't be checked.
  const strangers =
    defaultPrincipals.outsider && !isOffline
      ? await Promise.race([findNonFriends([chat.to]).catch(() => []), wait(2000)])
      : []
  const people = strangers?.length ? { principal: [] } : defaultPrincipals
  const { title } = work
  const splitTitle = title.length > maxTitleLength && {
    title: title.slice(0, maxTitleLength),
    description: textToHtml(title),
  }
  // On slow connections, the user may have tapped again.
  chat.newWorkOrder ??= { ...work, ...splitTitle, ...people }
}

const voiceAttachment = (
  { remoteAudioUrl: url, uuid, size }: ChatMessage<'TIMSoundElem'>['payload'],
  now: number,
): AttachmentItem => ({
  name: afterLast('/', url),
  uid: uuid,
  url,
  fileUrl: url,
  type: afterLast('.', url),
  pkid: '',
  createTime: formatDate(now),
  size,
})

const maxVoiceTitleLength = 5

/** Opens the form for a new work order with the text of a message. Voice messages are transcribed first. */
export async function startFromMessage(message: ChatMessage, chat: ChatContext, type: WorkType) {
  if (message.type !== TYPES.SOUND) return startWorkOrder(chat, { type, title: titleOf(message) })
  void showLoading()
  const text = await loadVoiceText(message).finally(hideLoading)
  startWorkOrder(chat, {
    type,
    title: text.slice(0, maxVoiceTitleLength),
    description: textToHtml(text),
    attachment: [voiceAttachment(message.payload, Date.now())],
  })
}
