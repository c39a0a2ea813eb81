/** Whose records the statistics include: 1 the user's, 2 those of subordinates (ids joined by ","), 3 all. */
export interface CountScope {
  countScope: number
  userIds: string
}
