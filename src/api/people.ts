import type { Id, Page } from './records/common'
import type { OrganizationNode, StaffLists, UserCard } from './records/people'
import type { SessionUser } from './records/session'
import { del, get, path, post } from './request'

export const getOrganizing = () => get<OrganizationNode[]>('/todos/v1/organizing')
export const getDeptList = () => get<OrganizationNode[]>('/sys/department/v1/list')

export const getAllUserList = (form: object) => post<Page<SessionUser>>('/sys/user/v1/getAllUserList', form)
export const getUserInfo = (userCode: string) => get<UserCard>(path('/sys/user/v1/getUserByCode', userCode))
export const getUserListByNicename = (nickName: string) =>
  get<SessionUser[]>(path('/sys/user/v1/getUserListByNicename', nickName))
export const tourisList = (query?: { nickName?: string }) =>
  get<SessionUser[]>('/sys/user/v1/visitorList', query)
export const getUserCardInfo = (users: { userCodeList: string[] }) =>
  post<UserCard[]>('/sys/usercard/userCardInfo', users)
export const getUserCodeInfo = (user: { userName: string }) =>
  post<SessionUser[]>('/config/v1/getUserCodeInfo', user)
export const searchUser = (query: { phoneNumber: string }) =>
  get<SessionUser[]>('/config/v1/searchUser', query)
export const toAddFriend = (userCodes: string[]) => post('/config/v1/addUserFriend', userCodes)

/** The users below and above the signed-in one. */
export const getJobPersonnelList = () => get<StaffLists>('/todos/v1/getJobPersonnelList')
export const addDefaultPersonnel = (userId: Id) => post(path('/todos/v1/addDefaultPersonnel', userId))
export const delDefaultPersonnel = (id: Id) => del(path('/todos/v1/delDefaultPersonnel', id))
