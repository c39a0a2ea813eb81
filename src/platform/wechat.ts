import { openLink } from './links'
import { onPhone } from './system'

/** The app's and the mini program's ids at WeChat, settings of the build. */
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

/** A card that opens a page of the mini program, or the web page where there is none. */
export interface WeChatCard {
  title: string
  summary?: string
  imageUrl: string
  /** The mini program's page with its query. */
  path: string
  webPage: string
}

/** Whether the app can hand something to WeChat. A browser acts as if it could while a test identity is set. */
export const hasWeChat = onPhone ? !!appId : !!testIdentity

async function loadWeChat() {
  if (!appId || !onPhone) throw new Error('微信暂不可用')
  const module = await import('@capgo/capacitor-wechat')
  await module.CapacitorWechat.initialize({ appId })
  return module
}

/**
 * Lets the user sign in with WeChat. On phones that gives a one-time code in place of the token: the
 * company server exchanges it, since the app's secret stays there. A browser has a test identity at most.
 */
export async function weChatSignIn(): Promise<WeChatIdentity> {
  if (!onPhone && testIdentity) return { openid: testIdentity, access_token: testIdentity }
  const { CapacitorWechat } = await loadWeChat()
  const { code } = await CapacitorWechat.auth({ scope: 'snsapi_userinfo' })
  return { openid: '', access_token: code }
}

/** Sends a card into a chat that the user picks in WeChat. Fails when WeChat refuses or the user cancels. */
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

/** Whether the build names a mini program. */
export const hasMiniProgram = !!miniProgram

/** Opens a page of the maker's mini program in WeChat. */
export function openMiniProgram(path: string, query = '') {
  const fields = [`appid=${miniProgram}`, `path=${path}`, 'env_version=release']
  if (query) fields.push(`query=${encodeURIComponent(query)}`)
  return openLink(`weixin://dl/business/?${fields.join('&')}`)
}
