import type { Id, Page } from './records/common'
import type { Meeting } from './records/meetings'
import { del, get, path, post } from './request'

/** The answer is the meeting's id. */
export const addOrUpd = (meeting: object) => post<string>('/office/meeting/addOrUpd', meeting)
export const meetingData = (query: object) => get<Page<Meeting>>('/office/meeting/list', query)
export const getDetail = (id: Id) => get<Meeting>(path('/office/meeting/detail', id))
export const detMetting = (id: Id) => del(path('/office/meeting/delete', id))
export const changeStatus = (change: { meetingId: Id; status: number }) =>
  post('/office/meeting/changeStatus', change)
/** Has the server write down the meeting's recordings. */
export const meetingRecordParse = (id: Id) => post(path('/office/meeting/meetingRecordParse', id))
