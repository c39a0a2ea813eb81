import { knowledgeLike, knowledgeUnlike } from '@/api/knowledge'
import { useMarks, type Marks } from '@/components/viewers/useMarks'
import { useSignedIn } from '@/stores/signedIn'
import { idOf, isClass, kindOf, type AnyArticle } from './articles'

const marksOf = (article: AnyArticle): Marks => ({
  likeId: article.likeId,
  likeCount: article.likeCount,
  collectId: isClass(article) ? article.universityCollectId : article.repositoryCollectId,
  collects: article.collects,
})

/** Lets the user like and keep an article. */
export function useArticleMarks(article: () => AnyArticle) {
  const userId = useSignedIn().user!.userId
  return useMarks(article, marksOf, {
    like: (article, isSet) =>
      isSet
        ? knowledgeLike({ type: kindOf(article).likeType, businessId: idOf(article), userId })
        : knowledgeUnlike(idOf(article)),
    collect: (article, isSet) => kindOf(article)[isSet ? 'collect' : 'uncollect'](idOf(article)),
  })
}
