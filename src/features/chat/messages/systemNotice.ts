import type { ChatMessage, SystemNoticePayload } from '@/chat/client/types'
import { chatClient } from '@/chat/currentClient'

/** Text of a notice about a group. `operator` is the person who caused it. */
export function systemNoticeText(notice: SystemNoticePayload, operator: string) {
  const group = notice.groupProfile.name || notice.groupProfile.groupID
  const texts: Record<number, string> = {
    1: `${operator} 申请加入群组：${group}`,
    2: `成功加入群组：${group} `,
    3: `申请加入群组：${group} 被拒绝`,
    4: `被管理员${operator}踢出群组：${group}`,
    5: `群：${group} 已被${operator}解散`,
    6: `我（用户:${operator}）成功创建群聊:${group}`,
    7: `用户ID：${operator}邀请你加群：${group}`,
    8: `你退出群组：${group}`,
    9: `你被${operator}设置为群：${group} 的管理员`,
    10: `你被${operator}撤销群：${group} 的管理员身份`,
    12: `${operator}邀请你加入群聊：${group}`,
    13: `${operator}同意加入群聊：${group}`,
    14: `${operator}拒绝加入群聊：${group}`,
    255: `自定义群系统通知: ${notice.userDefinedField ?? ''}`,
  }
  return texts[notice.operationType] ?? ''
}

/** Text of a notice about a group. Contains an id if the name of the person who caused it can't be loaded. */
export async function loadSystemNoticeText({ payload }: ChatMessage<'SystemNotice'>) {
  const { operatorID } = payload
  const profile = await chatClient()
    .then(client => client.getUserProfiles([operatorID]))
    .then(({ data }) => data.at(0))
    .catch(() => undefined)
  return systemNoticeText(payload, profile?.nick || operatorID)
}
