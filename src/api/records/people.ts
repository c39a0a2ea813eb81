/** A node of the organisation tree: a company (type 1), a department (2) or a person (3). */
export interface OrganizationNode {
  id: string
  name: string
  type: 1 | 2 | 3
  parentId?: string
  /** Code of the company or department, or the person's chat account. */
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

export interface UserInfo {
  companyName: string
  deptName: string
  postName: string
  phoneNumber: string
}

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

export interface UserCardCount {
  userCode: string
  userId: string
  cardCount: number
}

export type StaffMember = Pick<FoundUser, 'userId' | 'userName' | 'userCode' | 'avatar'>

export interface StaffLists {
  superiorPersonnel: StaffMember[]
  subordinateStaff: StaffMember[]
  defaultPersonnel: StaffMember[]
}

export interface DepartmentNode {
  deptCode: string
  deptName: string
  deptInfo?: DepartmentNode[]
}
