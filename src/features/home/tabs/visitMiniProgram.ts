import { toast } from '@/app/toasts'
import { hasMiniProgram, openMiniProgram } from '@/platform/wechat'

/** Opens a page of the mini program in WeChat, which doesn't report whether it opened. */
export function visitMiniProgram(path: string, query?: string) {
  if (hasMiniProgram) void openMiniProgram(path, query).catch(() => {})
  else toast('该功能暂未开放')
}
