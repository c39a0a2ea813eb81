import type { Id, Page } from './records/common'
import type { PeriodicTask, RemindedUser } from './records/periodicTasks'
import { del, get, path, request } from './request'

export const getPeriodictaskList = (query: object) => get<Page<PeriodicTask>>('/periodictask/list', query)
export const getPeriodictaskInfo = (id: Id) => get<PeriodicTask>(path('/periodictask', id))
export const addOrEditPeriodictask = (task: object, method: 'POST' | 'PUT' = 'POST') =>
  request({ url: '/periodictask', method, data: task })
export const deletaPeriodictask = (id: Id) => del(path('/periodictask', id))

export const getRemindedUserList = (query: object) =>
  get<Page<RemindedUser>>('/periodictask/remindeduser/list', query)
export const remindedUserDel = (id: Id) => del(path('/periodictask/remindeduser', id))
