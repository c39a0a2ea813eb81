import type { Id, Page } from './records/common'
import type { AgencyJobItem, AgencyJobReceiver, TodoCounts, TodoDetails, TodoForm } from './records/todos'
import { del, get, path, post, put } from './request'

export const addUpcoming = (todo: TodoForm) => post('/todos/v1/add', todo)
export const imAdd = (todo: object) => post('/todos/v1/imAdd', todo)
export const editComingInfo = (todo: object) => put('/todos/v1/edit', todo)
export const getUncomingInfo = (jobId: Id) => get<TodoDetails>(path('/todos/v1/getInfo', jobId))
export const getBacklogList = (query: object) => get<Page<TodoDetails>>('/todos/v1/list', query)
export const selectAgencyPageList = (form: object) =>
  post<Page<TodoDetails>>('/todos/v1/selectAgencyPageList', form)
export const uncomingRemind = (reminder: { jobId: Id; desc: string }) => post('/todos/v1/remind', reminder)
/** Cancels the work of receivers (`status` 4) or reviews it (6, with the scores). */
export const updAgencyStatus = (change: {
  jobId: Id[]
  status: number
  score?: number
  qualityScore?: number
  speedScore?: number
  accomplishExplain?: string
}) => put('/todos/v1/updAgencyStatus', change)
/** Sends 100 ids per request, since some proxies refuse longer addresses. */
export async function deleteWorkOrder(jobIds: Id | Id[]) {
  const ids = [jobIds].flat()
  for (let start = 0; start < ids.length; start += 100)
    if (!(await del(path('/todos/v1/remove', ids.slice(start, start + 100))))) return false
  return true
}
export const removeUncomingItem = deleteWorkOrder

export const getWorkOrder = (form: object) =>
  post<{ data: Page<AgencyJobItem> }>('/todos/v1/agencyJobMergeList', form)
export const workorderSave = (item: object) => put('/todos/v1/agencyJobMergeBatchUpd', item)
/** All receivers of a to-do, found by the `jobId` of any of them. */
export const getWorkorderReciever = (conditions: object) =>
  post<AgencyJobReceiver[]>('/todos/v1/findRecieverByCondition', conditions)
/** Changes a quick note, or turns it into a to-do. */
export const toWordOrder = (note: object) => put('/todos/v1/flashNoteEdit', note)

export const agencyGroupByStatus = (form: {
  showType: number
  chatWithId?: string
  excludedObjectId?: string
}) => post<TodoCounts>('/todos/v1/agencyGroupByStatus', form)
export const getJobGroupByType = (form: object) =>
  post<{ type: number; total: number }[]>('/todos/v1/jobGroupByType', form)
