import { administrator } from './chat'

/** What the phone of a receiver gets of a message. */
export interface PushNotice {
  event: 'notice'
  messageID: string
  title: string
  text: string
  /** JSON text of `NoticeExtras`. */
  extras: string
}

/** Which conversation a tapped notice opens. */
export interface NoticeExtras {
  conversationType: string
  to: string
  from: string
  /** The `ID` of the message, if the notice tells of one. */
  message?: string
  /** It calls: the app itself rings while it is in front. */
  isCall?: true
}

/**
 * Where a notice stands: a person or a group has one place, in which the newest message follows the others. What the
 * company says stands each by itself, so that no reminder gives way to the next, and so does a call.
 */
export function noticePlace(about: NoticeExtras) {
  const { from, message, isCall } = about
  const own = isCall ? ' call' : from === administrator ? ` ${message}` : ''
  return noticeConversation(about) + own
}

/** The conversation that a notice tells of: the group, or the one who wrote. */
export const noticeConversation = ({ conversationType, to, from }: NoticeExtras) =>
  conversationType + (conversationType === 'GROUP' ? to : from)

/** What the notice of a call says. */
export const callNotice = '发来了视频通话消息'

/** A user's address in the push service. */
export const pushAlias = (userCode: string) => userCode.replaceAll('-', '_')
