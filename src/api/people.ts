import type { Id, Page } from './records/common'
import type {
  DepartmentNode,
  FoundUser,
  OrganizationNode,
  StaffLists,
  UserCardCount,
  UserInfo,
} from './records/people'
import { del, get, path, post } from './request'

export const getOrganizing = () => get<OrganizationNode[]>('/todos/v1/organizing')
export const getDeptList = () => get<DepartmentNode[]>('/sys/department/v1/list')

export const getAllUserList = (form: object) =>
  post<Page<FoundUser> & { count: number }>('/sys/user/v1/getAllUserList', form)
export const getUserInfo = (userCode: string) => get<UserInfo>(path('/sys/user/v1/getUserByCode', userCode))
export const getUserListByNicename = (nickName: string) =>
  get<FoundUser[]>(path('/sys/user/v1/getUserListByNicename', nickName))
export const tourisList = (query?: { nickName?: string }) =>
  get<FoundUser[]>('/sys/user/v1/visitorList', query)
export const getUserCardInfo = (users: { userCodeList: string[] }) =>
  post<UserCardCount[]>('/sys/usercard/userCardInfo', users)
export const getUserCodeInfo = (user: { userName: string }) =>
  post<FoundUser[]>('/config/v1/getUserCodeInfo', user)
export const searchUser = (query: { phoneNumber: string }) => get<FoundUser[]>('/config/v1/searchUser', query)
export const toAddFriend = (userCodes: string[]) => post('/config/v1/addUserFriend', userCodes)

export const getJobPersonnelList = () => get<StaffLists>('/todos/v1/getJobPersonnelList')
export const addDefaultPersonnel = (userId: Id) => post(path('/todos/v1/addDefaultPersonnel', userId))
export const delDefaultPersonnel = (id: Id) => del(path('/todos/v1/delDefaultPersonnel', id))
