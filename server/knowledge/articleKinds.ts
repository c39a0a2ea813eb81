import type { Marks } from '../marks'

/** Articles of the knowledge base, of spaces, and the classes of the university. */
export type ArticleKind = 'article' | 'space article' | 'class'

interface Tab {
  scope?: number
  id?: string[]
  createId?: string[]
  isVideo?: boolean
}

interface Difference {
  /** What the app calls its place. */
  name: string
  /** What phones call the article's id, its readers, that the user has collected it, and the id of a type. */
  id: string
  readers: string
  collected: string
  type: string
  /** What the tabs above a list show, by their numbers. */
  tabs: Record<number, (marks: Record<'collections' | 'follows', Marks>, userId: string) => Tab>
}

const ofKnowledge = { id: 'repositoryId', readers: 'trepositoryViewBo', collected: 'repositoryCollectId' }

export const articleKinds: Record<ArticleKind, Difference> = {
  article: {
    name: '智库',
    ...ofKnowledge,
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
  'space article': { name: '友商空间', ...ofKnowledge, type: 'spaceTypeTypeId', tabs: {} },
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
