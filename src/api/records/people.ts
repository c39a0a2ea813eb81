/** A company (type 1), a department (2) or a person (3) of the organisation tree. */
export interface OrganizationNode {
  id: string
  name: string
  type: 1 | 2 | 3
  /** Of a person: the chat account. */
  code: string
  sysDeptInfo?: OrganizationNode[]
  userCode?: string
  userName?: string
  nickName?: string
  /** The name in Latin letters, for searches. */
  pinyin?: string
  avatar?: string
  phonenumber?: string
  postName?: string
}

/** What a person's card shows to others. */
export interface UserCard {
  userCode: string
  userId: string
  userName: string
  nickName: string
  avatar: string
  phoneNumber: string
  companyName: string
  deptName: string
  postName: string
}

export interface StaffLists {
  subordinateStaff: OrganizationNode[]
}
