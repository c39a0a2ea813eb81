/** Someone who liked, collected or read something. */
export interface Viewer {
  userId: string
  userName: string
  avatar: string
  likeTime?: string
  collectTime?: string
  /** Seconds spent reading. */
  viewTime?: number
}

/** What articles of the knowledge base, of spaces and of the university have in common. */
export interface Article {
  title: string
  /** HTML. Lists have its first 200 characters, without tags. */
  content: string
  /** "1": the text is in `content`. Others are sheets, which phones leave alone. */
  ctype: string
  sheet?: unknown[]
  /** "0" article, "1" video, "2" forum post. */
  tab: string
  /** Stored paths of the video and the cover. */
  video: string
  videoLink: string
  surfacePlot: string
  /** JSON text of the attached files. */
  accessory: string
  typeId: string
  /** From the top of the type tree down, joined by ",". */
  typeName: string
  firstType?: string
  firstTypeLable?: string
  nextType?: string
  nextTypeLable?: string
  scope: number
  /** 0 draft, 1 waits for the audit, 2 published, 3 off the shelf, 5 rejected. */
  status: number | string
  authorizedUser?: string[]
  /** Those of `authorizedUser` who are still here. */
  userInfos?: { userId: string; userName: string; userCode: string }[]
  /** Joined by ",". */
  deptCode?: string
  deptName?: string[]
  /** For the author, joined by ",". */
  mustRead?: string
  mustComment?: string
  sender: string
  senderName: string
  /** The user has written it, or keeps it since its author has left. */
  mayEdit?: boolean
  time: string
  auditRemark?: string
  /** 0: the user has not read it. */
  isUnread?: number
  likeCount: number
  /** Set when the user likes it. */
  likeId?: string
  collects: number
  commentCount: number
  /** Of all readers; the article lists the latest of them. */
  viewCount?: number
  /** It is another company's: the user may read it, and no more. */
  isForeign?: boolean
}

export interface KnowledgeArticle extends Article {
  repositoryId: string
  /** Set when the user has collected it. */
  repositoryCollectId?: string
  trepositoryViewBo?: Viewer[]
  createTime?: string
  /** Set when it belongs to a knowledge space. */
  spaceId?: string
  /** Rises with each save: an auditor sends it back with the decision. */
  round?: number
}

export interface SpaceArticle extends KnowledgeArticle {
  spaceId: string
}

/** An earlier text of an article. */
export type ArticleRevision = Pick<
  Article,
  'title' | 'accessory' | 'ctype' | 'typeName' | 'time' | 'content'
> & {
  createTime: string
}

export interface KnowledgeType {
  repositoryTypeId: string
  typeName: string
  /** From the top of the tree down. */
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
