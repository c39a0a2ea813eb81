import { serverConfig } from '@/platform/settings'
import { useRootStore } from '@/stores/root'

/** Where WeChat finds files of the user: the page of the mini program, and the web page for phones without it. */
export function weChatPages(pkids: string, listType: number) {
  const query = `pkids=${pkids}&listType=${listType}&userId=${useRootStore().user?.userId}`
  return {
    path: `subPackages/file-share/details?${query}`,
    webPage: `${serverConfig.webViewUrl}/publicDetails?${query}`,
  }
}
