import { administrator } from './chat'

export interface PushNotice {
  event: 'notice'
  messageID: string
  title: string
  text: string
  /** JSON text of `NoticeExtras`. */
  extras: string
}

/** The conversation that opens when the user taps the notice. */
export interface NoticeExtras {
  conversationType: string
  to: string
  from: string
  /** `ID` of the message, if there is one. */
  message?: string
  /** Set for incoming calls. The app itself rings if it is in the foreground. */
  isCall?: true
}

/**
 * Returns the key of a notice, which replaces earlier notices with the same key on the phone. Each conversation has a
 * key for messages and one for calls. Notices from the company all have different keys.
 */
export function noticePlace(about: NoticeExtras) {
  const { from, message, isCall } = about
  const own = isCall ? ' call' : from === administrator ? ` ${message}` : ''
  return noticeConversation(about) + own
}

export const noticeConversation = ({ conversationType, to, from }: NoticeExtras) =>
  conversationType + (conversationType === 'GROUP' ? to : from)

export const callNoticeText = '发来了视频通话消息'

/** The user's id in the push service. */
export const pushAlias = (userCode: string) => userCode.replaceAll('-', '_')
