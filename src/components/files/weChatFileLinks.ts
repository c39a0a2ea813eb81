import { serverConfig } from '@/platform/settings'
import { useSignedIn } from '@/stores/signedIn'

/** Returns links to the user's files for WeChat: a page of the mini program, and a web page for phones without it. */
export function weChatFileLinks(pkids: string, listType: number) {
  const query = `pkids=${pkids}&listType=${listType}&userId=${useSignedIn().user?.userId}`
  return {
    path: `subPackages/file-share/details?${query}`,
    webPage: `${serverConfig.webViewUrl}/publicDetails?${query}`,
  }
}
