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

  const { run: like } = useOneRun(async () => {
    const article = info()
    const id = idOf(article)
    const { likeId } = counts.value
    const answer = await (likeId
      ? knowledgeUnlike(id)
      : knowledgeLike({
          type: kindOf(article).likeType,
          businessId: id,
          userId: useRootStore().user!.userId,
        }))
    if (answer) change(article, { likeCount: answer.data, likeId: likeId ? '' : '1' })
  })

  const { run: collect } = useOneRun(async () => {
    const article = info()
    const { collectId } = counts.value
    const answer = await kindOf(article)[collectId ? 'uncollect' : 'collect'](idOf(article))
    if (answer) change(article, { collects: answer.data, collectId: collectId ? '' : '1' })
  })

  return { counts, like, collect }
}
