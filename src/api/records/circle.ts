import type { Viewer } from './knowledge'

export const maxPostFiles = 9

export interface CirclePostForm {
  content: string
  /** Stored paths of the pictures or videos, joined by ",". */
  accessory: string
  /** 1 public, 2 company, 3 friends, 4 the people in `userIdList`, 5 private. */
  scope: number
  userIdList: string[]
}

export interface CirclePost extends Omit<CirclePostForm, 'userIdList'> {
  repositoryId: string
  sender: string
  userCode: string
  createBy: string
  postName: string
  avatar: string
  companyName: string
  createTime: string | number
  /** Set if the user likes the post. */
  likeId?: string
  likeCount: number
  /** Set if the post is one of the user's favourites. */
  repositoryCollectId?: string
  collects: number
  commentCount: number
  viewCount: number
  trepositoryViewBo: Viewer[]
}
