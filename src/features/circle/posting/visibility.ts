import { nodeOfId, type Organization } from '@/app/people/organization'

/** Audience of a new post. */
export interface VisibilityChoice {
  type: number
  /** Colleagues for "部分可见", by `userId`. */
  companyUserList: string[]
  /** Friends for "部分可见", by chat account. */
  friendsUserList: string[]
}

export const visibilities = [
  { type: 1, name: '公开', hint: '所有人可见' },
  { type: 5, name: '私密', hint: '仅自己可见' },
  { type: 2, name: '公司', hint: '仅公司内部可见' },
  { type: 3, name: '好友', hint: '仅好友可见' },
  { type: 4, name: '部分可见' },
]

/** Chat accounts of the friends, then of the colleagues, for "部分可见". Otherwise empty. */
export const visibleUserCodes = (
  { type, companyUserList, friendsUserList }: VisibilityChoice,
  organization: Organization,
) =>
  type === 4
    ? [...friendsUserList, ...companyUserList.flatMap(id => nodeOfId(organization, id)?.code ?? [])]
    : []
