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
import { asHtml, type NewWorkOrder, type WorkType } from '../form/newWorkOrder'

type People = Pick<ChatContext, 'isGroup' | 'members' | 'to' | 'conversation'>

/**
 * Who does what comes of a chat: the other person, or all other members of a group. Whoever the organisation
 * does not know is left to the user, but for people of other companies, who can only be meant themselves.
 */
export function principalsOf(
  { isGroup, members, to, conversation }: People,
  tree: Organization,
  me: { userCode: string; companyCode: string },
): Pick<NewWorkOrder, 'principal' | 'outsider' | 'fixed'> {
  const idsOf = (codes: string[]) => codes.map(code => codeToId(tree, code)).filter(Boolean)
  if (isGroup)
    return { principal: idsOf(members.map(({ userID }) => userID).filter(code => code !== me.userCode)) }
  const { companyCode, userId } = parseUserCode(to)
  if (companyCode && companyCode !== me.companyCode)
    return { principal: [userId], outsider: conversation?.userProfile?.nick || to }
  const principal = idsOf([to])
  return { principal, fixed: principal.length > 0 }
}

/** What the server takes. A longer text becomes the description, and its beginning the title. */
const longestTitle = 500

/** Opens the form for what was said or written in the chat. */
export async function startWork(chat: ChatContext, work: Omit<NewWorkOrder, 'principal'>) {
  const known = principalsOf(chat, useOrganizationStore().organizationList, useSignedIn().user!)
  // Of other companies only friends take work: for what others have said the user chooses somebody.
  // Without a line nobody can tell.
  const strangers =
    known.outsider && !useChatStore().isOffline
      ? await Promise.race([findNonFriends([chat.to]).catch(() => []), wait(2000)])
      : []
  const people = strangers?.length ? { principal: [] } : known
  const { title } = work
  const long = title.length > longestTitle && {
    title: title.slice(0, longestTitle),
    description: asHtml(title),
  }
  // On a slow line the user may have tapped again.
  chat.newWorkOrder ??= { ...work, ...long, ...people }
}

/** A voice message as an attachment. */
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

/** Longer titles of voice messages are cut. */
const voiceTitle = 5

/** Makes a work order, a flash note or a question of a message. What was said is written down first. */
export async function startWorkOf(message: ChatMessage, chat: ChatContext, type: WorkType) {
  if (message.type !== TYPES.SOUND) return startWork(chat, { type, title: titleOf(message) })
  void showLoading()
  const text = await loadVoiceText(message).finally(hideLoading)
  startWork(chat, {
    type,
    title: text.slice(0, voiceTitle),
    description: asHtml(text),
    attachment: [voiceAttachment(message.payload, Date.now())],
  })
}
