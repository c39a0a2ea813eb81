import { knowledgeLike, knowledgeUnlike } from '@/api/knowledge'
import { useReactions, type Reactions } from '@/components/viewers/useReactions'
import { useSignedIn } from '@/stores/signedIn'
import { idOf, isClass, kindOf, type AnyArticle } from './articles'

const reactionsOf = (article: AnyArticle): Reactions => ({
  likeId: article.likeId,
  likeCount: article.likeCount,
  collectId: isClass(article) ? article.universityCollectId : article.repositoryCollectId,
  collects: article.collects,
})

export function useArticleReactions(article: () => AnyArticle) {
  const userId = useSignedIn().user!.userId
  return useReactions(article, reactionsOf, {
    idOf,
    like: (article, isSet) =>
      isSet
        ? knowledgeLike({ type: kindOf(article).likeType, businessId: idOf(article), userId })
        : knowledgeUnlike(idOf(article)),
    collect: (article, isSet) => kindOf(article)[isSet ? 'collect' : 'uncollect'](idOf(article)),
  })
}
