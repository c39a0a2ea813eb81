import { Refused } from '../http/responses'
import type { Settings } from '../settings'

const address = 'https://api.weixin.qq.com/sns/oauth2/access_token'

/** Returns the id of the WeChat account to which a one-time code belongs. */
export async function loadWeChatId(
  code: string,
  { weChatAppId, weChatSecret, weChatTestIdentity }: Settings,
) {
  if (weChatTestIdentity && code === weChatTestIdentity) return code
  if (!weChatAppId || !weChatSecret) throw new Refused('微信登录暂未开通')
  const query = new URLSearchParams({
    appid: weChatAppId,
    secret: weChatSecret,
    code,
    grant_type: 'authorization_code',
  })
  const result = await fetch(`${address}?${query}`, { signal: AbortSignal.timeout(10_000) })
    .then(response => response.json() as Promise<{ openid?: string }>)
    .catch(() => undefined)
  if (!result?.openid) throw new Refused('微信登录失败，请重试')
  return result.openid
}
