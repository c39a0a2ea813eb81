export interface CallRecord {
  actionType: number
  /** Only for group calls. */
  groupID?: string
  /** Chat accounts. For `actionType` 5, only people who didn't answer. */
  inviteeList?: string[]
  detail?: {
    /** Duration in seconds. */
    call_end?: number
    data?: { cmd?: string }
  }
}

const pad = (value: number) => String(value).padStart(2, '0')

/** "05:09", or "01:05:09" from an hour on. */
export function formatCallDuration(seconds: number) {
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60]
  return `${hours ? `${pad(hours)}:` : ''}${pad(minutes)}:${pad(Math.floor(seconds) % 60)}`
}

/** Text of a call's message. `nameOf` is used for people who didn't answer. */
export function callText(call: CallRecord, nameOf: (account: string) => string) {
  const { call_end: duration, data } = call.detail ?? {}
  const change = { switchToAudio: '切换语音通话', switchToVideo: '切换视频通话' }[data?.cmd ?? '']
  switch (call.actionType) {
    case 1:
      if (call.groupID) return '结束群聊'
      return duration !== undefined && duration >= 0
        ? `通话时长：${formatCallDuration(duration)}`
        : (change ?? '发起通话')
    case 2:
      return '取消通话'
    case 3:
      return change ?? '已接听'
    case 4:
      return '拒绝通话'
    case 5:
      return change ?? [call.inviteeList?.map(nameOf).join('、'), '无应答'].filter(Boolean).join(' ')
  }
  return ''
}
