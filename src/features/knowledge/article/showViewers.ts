import { getLikeUserList } from '@/api/knowledge'
import { showViewerList } from '@/components/viewers/showViewerList'
import { idOf, kindOf, readersOf, type AnyArticle } from './articles'

/** Shows the people who have liked (1), saved (2) or read (3) an article. */
export function showViewers(type: 1 | 2 | 3, info: AnyArticle) {
  if (type === 3) return showViewerList(type, async () => readersOf(info), info.viewCount)
  const load = type === 1 ? getLikeUserList : kindOf(info).getCollectors
  showViewerList(type, async () => {
    const answer = await load(idOf(info))
    return answer && (answer.data ?? [])
  })
}
