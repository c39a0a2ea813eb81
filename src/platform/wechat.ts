import { openLink } from './links'
import { isAndroid, onPhone } from './system'

/** Build settings: the ids of the app and of its mini program at WeChat. */
const {
  VITE_WECHAT_APP: appId = '',
  VITE_WECHAT_MINI_PROGRAM: miniProgram = '',
  VITE_WECHAT_MINI_PROGRAM_ACCOUNT: account = '',
  VITE_WECHAT_TEST_IDENTITY: testIdentity = '',
} = import.meta.env as Record<string, string | undefined>

export interface WeChatIdentity {
  openid: string
  access_token: string
}

/** A card that opens a page of the mini program. Old versions of WeChat open `webPage` instead. */
export interface WeChatCard {
  title: string
  summary?: string
  imageUrl: string
  /** Page of the mini program, with its query. */
  path: string
  webPage: string
}

/** Whether the build supports WeChat. The iPhone app can't. In browsers, a test identity simulates it. */
export const hasWeChat = onPhone ? isAndroid && !!appId : !!testIdentity

async function loadWeChat() {
  if (!hasWeChat || !onPhone) throw new Error('微信暂不可用')
  const module = await import('@capgo/capacitor-wechat')
  await module.CapacitorWechat.initialize({ appId })
  return module
}

/**
 * Signs in with WeChat. On phones, `access_token` is a one-time code that the company server exchanges, since only
 * the server knows the app's secret. Browsers only have the test identity.
 */
export async function weChatSignIn(): Promise<WeChatIdentity> {
  if (!onPhone && testIdentity) return { openid: testIdentity, access_token: testIdentity }
  const { CapacitorWechat } = await loadWeChat()
  const { code } = await CapacitorWechat.auth({ scope: 'snsapi_userinfo' })
  return { openid: '', access_token: code }
}

/** Shares a card with a chat that the user chooses in WeChat. Rejects if WeChat refuses or the user cancels. */
export async function shareToWeChat(card: WeChatCard) {
  if (!onPhone && testIdentity) return console.info('WeChat', card)
  const { title, summary, imageUrl, path, webPage } = card
  const { CapacitorWechat } = await loadWeChat()
  await CapacitorWechat.share({
    scene: 0,
    type: 'miniprogram',
    title,
    description: summary,
    imageUrl,
    miniProgramUsername: account,
    miniProgramPath: path,
    miniProgramType: 0,
    miniProgramWebPageUrl: webPage,
  })
}

export const hasMiniProgram = !!miniProgram

export function openMiniProgram(path: string, query = '') {
  const fields = [`appid=${miniProgram}`, `path=${path}`, 'env_version=release']
  if (query) fields.push(`query=${encodeURIComponent(query)}`)
  return openLink(`weixin://dl/business/?${fields.join('&')}`)
}
