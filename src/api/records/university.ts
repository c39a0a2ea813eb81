import type { Article, Viewer } from './knowledge'

/** A class. `scope` 1: everyone, 2: companies, 3: persons, whose ids are in `authorizedUser`. */
export interface UniversityArticle extends Article {
  universityId: string
  /** Set when the user has collected it. */
  universityCollectId?: string
  universityViewBo?: Viewer[]
}

/** Who may see a class. */
export interface ArticlePermissions {
  universityId: string
  /** 1 everyone, 2 `companyIds`, 3 `userIds`. */
  type: 1 | 2 | 3
  companyIds: string[]
  userIds: string[]
}

export interface UniversityType {
  universityTypeId: string
  typeName: string
  /** From the top of the tree down. */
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
  /** The picture. */
  expertLog: string
  /** HTML. */
  introduction: string
  /** Whether the user follows the expert. */
  isConcern: number
  focusCount: number
  followedCount: number
  /** Nobody can begin to follow them, or become their friend. */
  hasLeft: boolean
  assistantUserId?: string
  assistantUserName?: string
  assistantUserCode?: string
}
