/** A user who has read or liked something, or has it as a favourite. */
export interface Viewer {
  userId: string
  userName: string
  avatar: string
  likeTime?: string
  collectTime?: string
  /** Total reading time, in seconds. */
  viewTime?: number
}

/** Common fields of lessons and of articles in the knowledge base and in knowledge spaces. */
export interface Article {
  title: string
  /** HTML. In lists the first 200 characters, without formatting. */
  content: string
  /** "1", or "\0" in old articles: text. Others are spreadsheets, which phones neither show nor edit. */
  ctype: string
  sheet?: unknown[]
  /** "0" article, "1" video, "2" forum post. */
  tab: string
  /** A stored path, like `surfacePlot` (the cover). */
  video: string
  videoLink: string
  surfacePlot: string
  /** Files, as JSON text. */
  accessory: string
  typeId: string
  /** Names from the top of the type tree down, joined by ",". In knowledge spaces only the last one. */
  typeName: string
  firstType?: string
  firstTypeLable?: string
  nextType?: string
  nextTypeLable?: string
  scope: number
  /** 0 draft, 1 waits for the audit, 2 published, 3 withdrawn, 5 rejected. */
  status: number | string
  authorizedUser?: string[]
  userInfos?: { userId: string; userName: string; userCode: string }[]
  /** Department codes, joined by ",". */
  deptCode?: string
  deptName?: string[]
  /** `userId`s, joined by ",". Only set if `mayEdit` is true. */
  mustRead?: string
  mustComment?: string
  sender: string
  senderName: string
  /** The user is the author, or has taken over the article from an author who left. */
  mayEdit?: boolean
  time: string
  auditRemark?: string
  /** 0 unread, 1 read. */
  isUnread?: number
  likeCount: number
  /** Set if the user likes the article. */
  likeId?: string
  collects: number
  commentCount: number
  /** Number of all readers. The lists of readers only have the latest. */
  viewCount?: number
  /** The user doesn't work in the author's company, and can only read the article. */
  isForeign?: boolean
}

export interface KnowledgeArticle extends Article {
  repositoryId: string
  /** Set if the article is one of the user's favourites. */
  repositoryCollectId?: string
  trepositoryViewBo?: Viewer[]
  createTime?: string
  spaceId?: string
  /** Rises with each save. Sent with an auditor's decision. */
  round?: number
}

export interface SpaceArticle extends KnowledgeArticle {
  spaceId: string
}

export type ArticleRevision = Pick<
  Article,
  'title' | 'accessory' | 'ctype' | 'typeName' | 'time' | 'content'
> & {
  createTime: string
}

export interface KnowledgeType {
  repositoryTypeId: string
  typeName: string
  /** Names from the top of the tree down. */
  namePath: string
  child?: KnowledgeType[]
}

export interface SpaceType {
  spaceTypeTypeId: string
  typeName: string
  child?: SpaceType[]
}

export interface OwnArticleCounts {
  allNumber: number
  privateNumber: number
  sharedNumber: number
  specifyNumber: number
  toBeReviewed: number
  auditNotPass: number
  offShelf: number
}

export interface KnowledgeSpace {
  spaceId: string
  spaceName: string
  avatar: string
  unreadCount: number
  memberList: unknown[]
  createBy: string
  createTime: string
}
