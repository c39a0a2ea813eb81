import type { Viewer } from './knowledge'

/** Pictures and videos of one post. */
export const mostFiles = 9

/** What a new post is made from. */
export interface CirclePostForm {
  content: string
  /** Addresses of the pictures or videos, joined by ",". */
  accessory: string
  /** 1 public, 2 company, 3 friends, 4 those in `userIdList`, 5 private. */
  scope: number
  userIdList: string[]
}

/** A post of the business circle. */
export interface CirclePost extends Omit<CirclePostForm, 'userIdList'> {
  repositoryId: string
  sender: string
  userCode: string
  createBy: string
  postName: string
  avatar: string
  companyName: string
  createTime: string | number
  /** Set when the user likes it. */
  likeId?: string
  likeCount: number
  /** Set when the user has collected it. */
  repositoryCollectId?: string
  collects: number
  commentCount: number
  viewCount: number
  trepositoryViewBo: Viewer[]
}
