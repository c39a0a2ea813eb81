export interface UniversityArticle {
  universityId: string
  title: string
  likeCount: number
  collects: number
  likeId?: string
  universityCollectId?: string
}

/** Who may see an article. */
export interface ArticlePermissions {
  universityId: string
  /** 1 everyone, 2 `companyIds`, 3 `userIds`. */
  type: number
  companyIds?: string[]
  userIds?: string[]
}

export interface UniversityType {
  typeId: string
  typeName: string
}

export interface Industry {
  industryCode: string
}

export interface Expert {
  id: string
  userId: string
  introduction: string
  assistantUserId?: string
}
