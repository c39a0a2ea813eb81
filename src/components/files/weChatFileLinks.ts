import { serverConfig } from '@/platform/settings'
import { useSignedIn } from '@/stores/signedIn'

/** Where WeChat finds files of the user: the page of the mini program, and the web page for phones without it. */
export function weChatFileLinks(pkids: string, listType: number) {
  const query = `pkids=${pkids}&listType=${listType}&userId=${useSignedIn().user?.userId}`
  return {
    path: `subPackages/file-share/details?${query}`,
    webPage: `${serverConfig.webViewUrl}/publicDetails?${query}`,
  }
}
