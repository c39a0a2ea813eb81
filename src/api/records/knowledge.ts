/** An article, a video or a memo of the company's knowledge. */
export interface Article {
  repositoryId: string
  title: string
  likeCount: number
  collects: number
  /** Set when the user likes the article. */
  likeId?: string
  /** Set when the user has collected the article. */
  repositoryCollectId?: string
  /** JSON text of the attached files. */
  accessory?: string
}

export interface Memo {
  repositoryId: string
  title: string
}

export interface ArticleType {
  typeId: string
  typeName: string
}

export interface ArticleChange {
  createTime: string
}

export interface ArticleAudit {
  repositoryId: string
  auditRemark: string
}

export interface OwnArticleCounts {
  allNumber: number
}

/** Someone who liked or collected something. */
export interface Viewer {
  userId: string
  userName: string
}

export interface KnowledgeSpace {
  id: string
}
