import { sessionRecord } from '@/api/currentSession'
import { dayLabel, getTime, isBeforeDay, isToday, toPhoneClock } from '@/app/formatting/dates'
import { imgConf } from '@/app/files/pictures'
import { TYPES, type Conversation, type CustomMessagePayload } from '@/chat/client/types'
import { noticePreview } from '@/chat/noticeKinds'
import { customMessagePreview, systemPicture } from './shortcutsAndPreviews'

export function nameOf({ type, remark, userProfile, groupProfile }: Conversation) {
  if (type === TYPES.SYSTEM) return '系统通知'
  if (type === TYPES.GROUP) return groupProfile?.name || groupProfile?.groupID || ''
  return remark || userProfile?.nick || userProfile?.userID || ''
}

/** Avatars of groups are paths without `urlPrefix`. People without an avatar are shown by their name. */
export function avatarOf({ type, userProfile, groupProfile }: Conversation, urlPrefix = '') {
  if (type === TYPES.SYSTEM) return systemPicture
  if (type !== TYPES.GROUP) return userProfile?.avatar
  return groupProfile?.avatar ? urlPrefix + groupProfile.avatar : imgConf.assets.gruopavatar
}

export const isMuted = ({ messageRemindType = TYPES.REMIND }: Conversation) =>
  messageRemindType !== TYPES.REMIND

/** A short text for a time in seconds since the epoch. */
export function timeLabel(seconds: number | undefined, time: Date) {
  if (!seconds) return ''
  const [phoneTime, now] = [toPhoneClock(seconds * 1000), toPhoneClock(time)]
  if (isToday(phoneTime, now)) return getTime(phoneTime)
  if (isBeforeDay(phoneTime, 1, now)) return '昨天'
  return isBeforeDay(phoneTime, 2, now) ? '前天' : dayLabel(phoneTime, now)
}

function recallText(conversation: Conversation) {
  const { type, userProfile, lastMessage } = conversation
  const by = lastMessage?.recalledBy
  if (by) return `${by === sessionRecord.value?.user.userCode ? '你' : '群主'}撤回了一条消息`
  if (type === TYPES.GROUP) return `${lastMessage?.nick}撤回了一条消息`
  const isPeer = userProfile?.userID === lastMessage?.fromAccount
  return `${isPeer ? nameOf(conversation) : '你'}撤回了一条消息`
}

export function conversationPreview(conversation: Conversation) {
  const { lastMessage } = conversation
  if (!lastMessage) return ''
  return lastMessage.isRevoked ? recallText(conversation) : messagePreview(lastMessage)
}

export function messagePreview({
  type,
  payload,
  messageForShow,
  fromAccount,
}: NonNullable<Conversation['lastMessage']>) {
  const notice = type === TYPES.CUSTOM && (payload as CustomMessagePayload)
  const isMine = fromAccount === sessionRecord.value?.user.userCode
  return (notice && (noticePreview(notice, isMine) || customMessagePreview(notice))) || messageForShow
}

/** Labels for mentions in the unread messages of a group, in the order in which they were sent. */
export function mentionPrefix({ groupAtInfoList }: Pick<Conversation, 'groupAtInfoList'>) {
  const [me, everyone] = ['[有人@我]', '[@所有人]']
  let text = ''
  for (const { atTypeArray } of groupAtInfoList) {
    const [kind] = atTypeArray
    if (kind === TYPES.AT_ME) text = text.includes(everyone) ? everyone + me : me
    else if (kind === TYPES.AT_ALL) text = text.includes(me) ? me + everyone : everyone
    else if (kind === TYPES.AT_ALL_AND_ME) text = everyone + me
  }
  return text && `${text} `
}
