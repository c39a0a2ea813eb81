/** A post of the business circle. */
export interface CirclePost {
  id: string
  content: string
  /** Stored paths, joined by ",". */
  accessory: string
  likeCount: number
  collects: number
  likeId?: string
  repositoryCollectId?: string
}
