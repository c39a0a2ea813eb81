import { toast } from '@/app/toasts'
import { plainText } from '@/components/editor/plainText'
import { serverConfig } from '@/platform/settings'
import { shareToWeChat } from '@/platform/wechat'
import { coverOf, type AnyArticle, idOf } from './articles'

/** Sends an article to a WeChat chat. People without an account can only open it if all colleagues may read it. */
export async function shareArticleToWeChat(info: AnyArticle) {
  const id = idOf(info)
  try {
    await shareToWeChat({
      title: `Morvanta《${info.title}》`,
      summary: `让知识在团队中流动-${plainText(info.content)}`,
      imageUrl: coverOf(info),
      path: `knowledge_packages/knowledge/details?shareType=app&id=${id}`,
      webPage: `${serverConfig.webViewUrl}/publicDetails?id=${id}`,
    })
    toast('分享成功')
  } catch (error) {
    console.error('WeChat', error)
    toast('分享失败，请注意标题敏感词汇')
  }
}
