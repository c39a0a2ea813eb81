import { $t } from '@/app/notices'
import { hasMiniProgram, openMiniProgram } from '@/platform/wechat'

/** Hands over to WeChat. What happens there, the app does not hear. */
export function visitMiniProgram(path: string, query?: string) {
  if (hasMiniProgram) void openMiniProgram(path, query).catch(() => {})
  else $t('该功能暂未开放')
}
