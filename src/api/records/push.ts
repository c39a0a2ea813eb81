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
  /** It calls: the app itself rings while it is in front. */
  isCall?: true
}

/** What the notice of a call says. */
export const callNotice = '发来了视频通话消息'

/** A user's address in the push service. */
export const pushAlias = (userCode: string) => userCode.replaceAll('-', '_')
