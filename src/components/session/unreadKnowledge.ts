import { getKnowledgeList, getMySpaecListApi } from '@/api/knowledge'
import { useCountsStore } from '@/stores/counts'

export async function loadUnreadArticles() {
  const answer = await getKnowledgeList({ typeId: '', title: '', pageNum: 1, pageSize: 1, operation: 1 })
  if (answer) useCountsStore().unreadArticles = answer.data.unreadCount || 0
}

/** Returns the number of unread articles in the first 20 knowledge spaces, or `undefined` after a failure. */
export async function loadUnreadInSpaces() {
  const answer = await getMySpaecListApi({ pageNum: 1, pageSize: 20 })
  return answer?.data.list.reduce((sum, { unreadCount }) => sum + unreadCount, 0)
}
