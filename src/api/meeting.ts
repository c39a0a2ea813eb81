import type { Id, Page } from './records/common'
import type { Meeting, MeetingRow } from './records/meetings'
import { del, get, path, request } from './request'

/** Returns the meeting's id. */
export const addOrUpd = (data: object, { quiet = false } = {}) =>
  request<string>({ url: '/office/meeting/addOrUpd', method: 'POST', data, quiet })
export const meetingData = (query: object) => get<Page<MeetingRow>>('/office/meeting/list', query)
export const getDetail = (id: Id) => get<Meeting>(path('/office/meeting/detail', id))
export const detMetting = (id: Id) => del(path('/office/meeting/delete', id))
/** `status` 3: this phone records (repeated every `every` seconds). 1: ends the recording or starts the meeting. */
export const changeStatus = (
  data: { meetingId: Id; status: 1 | 3; every?: number },
  { quiet = false } = {},
) => request({ url: '/office/meeting/changeStatus', method: 'POST', data, quiet })
/** Starts the transcription of the meeting's recordings. */
export const meetingRecordParse = (id: Id) =>
  request({ url: path('/office/meeting/meetingRecordParse', id), method: 'POST', quiet: true })
