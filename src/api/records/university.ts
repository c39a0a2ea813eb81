import type { Article, Viewer } from './knowledge'

/** A lesson, as text or video. `scope` 1: for everyone, 2: for companies, 3: for certain people. */
export interface UniversityArticle extends Article {
  universityId: string
  /** Set if the lesson is one of the user's favourites. */
  universityCollectId?: string
  universityViewBo?: Viewer[]
}

export interface ArticlePermissions {
  universityId: string
  /** Readers: 1 everyone, 2 `companyIds`, 3 `userIds`. */
  type: 1 | 2 | 3
  companyIds: string[]
  userIds: string[]
}

export interface UniversityType {
  universityTypeId: string
  typeName: string
  /** Names from the top of the tree down. */
  namePath: string
  industryCode: string
  child?: UniversityType[]
}

export interface Industry {
  industryCode: string
  industryName: string
}

export interface ClassCounts {
  allNumber: number
  essayNumber: number
  videoNumber: number
  toBeReviewed: number
  auditNotPass: number
  offShelf: number
}

export interface Expert {
  id: string
  userId: string
  userCode: string
  expertName: string
  userLabel: string
  /** Stored path of the picture. */
  expertLog: string
  /** HTML. */
  introduction: string
  /** Whether the user follows the expert. */
  isConcern: number
  focusCount: number
  followedCount: number
  /** The account was closed. Nobody can follow the expert or add them as a friend. */
  hasLeft: boolean
  assistantUserId?: string
  assistantUserName?: string
  assistantUserCode?: string
}
