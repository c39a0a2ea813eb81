/** Whose records count: the user's (1), those of the subordinates joined by "," (2), or all (3). */
export interface CountScope {
  countScope: number
  userIds: string
}
