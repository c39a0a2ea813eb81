import { shallowRef, watch } from 'vue'
import { knowledgeLike, knowledgeUnlike } from '@/api/knowledge'
import { useOneRun } from '@/app/oneRun'
import { useRootStore } from '@/stores/root'
import { idOf, isClass, kindOf, type AnyArticle } from './articles'

interface Counts {
  likeId?: string
  likeCount: number
  collectId?: string
  collects: number
}
/** What the user's taps have changed since these articles came. */
const changed = new WeakMap<AnyArticle, Counts>()

const countsOf = (article: AnyArticle): Counts =>
  changed.get(article) ?? {
    likeId: article.likeId,
    likeCount: article.likeCount,
    collectId: isClass(article) ? article.universityCollectId : article.repositoryCollectId,
    collects: article.collects,
  }

/** Lets the user like and keep an article. */
export function useMarks(info: () => AnyArticle) {
  const counts = shallowRef(countsOf(info()))
  watch(info, article => (counts.value = countsOf(article)))

  function change(article: AnyArticle, change: Partial<Counts>) {
    changed.set(article, { ...countsOf(article), ...change })
    counts.value = countsOf(info())
  }

  /** Sets a mark or takes it away. It shows at once; its count is the server's. */
  const toggle = (
    mark: 'likeId' | 'collectId',
    count: 'likeCount' | 'collects',
    send: (article: AnyArticle, isSet: boolean) => Promise<{ data: number } | undefined>,
  ) =>
    useOneRun(async () => {
      const article = info()
      const { [mark]: former } = counts.value
      const now = former ? '' : '1'
      change(article, { [mark]: now })
      const answer = await send(article, !former)
      change(article, answer ? { [count]: answer.data } : { [mark]: former })
    }).run

  const userId = useRootStore().user!.userId
  const like = toggle('likeId', 'likeCount', (article, isSet) => {
    const id = idOf(article)
    return isSet
      ? knowledgeLike({ type: kindOf(article).likeType, businessId: id, userId })
      : knowledgeUnlike(id)
  })
  const collect = toggle('collectId', 'collects', (article, isSet) =>
    kindOf(article)[isSet ? 'collect' : 'uncollect'](idOf(article)),
  )

  return { counts, like, collect }
}
