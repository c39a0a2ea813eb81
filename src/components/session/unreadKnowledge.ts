import { getKnowledgeList, getMySpaecListApi } from '@/api/knowledge'
import { useCountsStore } from '@/stores/counts'

/** Renews the number of the company's articles that the user has not read. */
export async function loadUnreadArticles() {
  const answer = await getKnowledgeList({ typeId: '', title: '', pageNum: 1, pageSize: 1, operation: 1 })
  if (answer) useCountsStore().unreadArticles = answer.data.unreadCount || 0
}

/** The articles that the user has not read in knowledge spaces; nothing after a failure. */
export async function loadUnreadInSpaces() {
  const answer = await getMySpaecListApi({ pageNum: 1, pageSize: 20 })
  return answer?.data.list.reduce((sum, { unreadCount }) => sum + unreadCount, 0)
}
