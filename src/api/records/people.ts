/** A company (type 1), a department (2) or a person (3) of the organisation tree. */
export interface OrganizationNode {
  id: string
  name: string
  type: 1 | 2 | 3
  parentId?: string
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
export interface UserInfo {
  companyName: string
  deptName: string
  postName: string
  phoneNumber: string
}

/** A user as searches and lists show them. */
export interface FoundUser {
  userId: string
  userCode: string
  userName: string
  nickName: string
  avatar: string
  companyCode?: string
  companyName?: string
  phoneNumber?: string
}

/** How many business cards a user has. */
export interface UserCardCount {
  userCode: string
  userId: string
  cardCount: number
}

export type StaffMember = Pick<FoundUser, 'userId' | 'userName' | 'userCode' | 'avatar'>

/** The people around the signed-in user. */
export interface StaffLists {
  superiorPersonnel: StaffMember[]
  subordinateStaff: StaffMember[]
  /** Those that the user has chosen. */
  defaultPersonnel: StaffMember[]
}

export interface DepartmentNode {
  deptCode: string
  deptName: string
  deptInfo?: DepartmentNode[]
}
