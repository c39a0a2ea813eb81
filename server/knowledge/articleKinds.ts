import type { Marks } from '../marks'

/** Articles of the knowledge base, articles of spaces, and classes (lessons) of the university. */
export type ArticleKind = 'article' | 'space article' | 'class'

interface Tab {
  scope?: number
  id?: string[]
  createId?: string[]
  isVideo?: boolean
}

interface KindConfig {
  /** Label in notices about comments. */
  name: string
  /** Names of response fields for the article's id, its readers, the mark as favourite, and a type's id. */
  id: string
  readers: string
  collected: string
  type: string
  /** Filters for the tabs above a list, by number. */
  tabs: Record<number, (marks: Record<'collections' | 'follows', Marks>, userId: string) => Tab>
}

const knowledgeFields = { id: 'repositoryId', readers: 'trepositoryViewBo', collected: 'repositoryCollectId' }

export const articleKinds: Record<ArticleKind, KindConfig> = {
  article: {
    name: '智库',
    ...knowledgeFields,
    type: 'repositoryTypeId',
    tabs: {
      2: () => ({ scope: 3 }),
      3: () => ({ scope: 1 }),
      4: () => ({ scope: 2 }),
      5: ({ collections }, userId) => ({ id: collections.idsMarkedBy(userId) }),
      6: () => ({ scope: 4 }),
      7: () => ({ isVideo: true }),
    },
  },
  'space article': { name: '友商空间', ...knowledgeFields, type: 'spaceTypeTypeId', tabs: {} },
  class: {
    name: 'Morva大学',
    id: 'universityId',
    readers: 'universityViewBo',
    collected: 'universityCollectId',
    type: 'universityTypeId',
    tabs: {
      2: ({ collections }, userId) => ({ id: collections.idsMarkedBy(userId) }),
      3: ({ follows }, userId) => ({ createId: follows.idsMarkedBy(userId) }),
      4: () => ({ isVideo: false }),
      5: () => ({ isVideo: true }),
    },
  },
}
