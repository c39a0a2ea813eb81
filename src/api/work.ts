import type { Id, Page } from './records/common'
import type { AgencyJobItem, AgencyJobMerge, JobCounts } from './records/todos'
import type { EmphasisForm, KeyItem, RemindedUser, PeriodicTask } from './records/work'
import { del, get, path, post, put, request } from './request'

// To-dos and flash notes

export const addUpcoming = (todo: object) => post('/todos/v1/add', todo)
export const imAdd = (todo: object) => post('/todos/v1/imAdd', todo)
export const editComingInfo = (todo: object) => put('/todos/v1/edit', todo)
export const getUncomingInfo = (jobId: Id) => get<AgencyJobItem>(path('/todos/v1/getInfo', jobId))
export const getBacklogList = (query: object) => get<Page<AgencyJobItem>>('/todos/v1/list', query)
export const selectAgencyPageList = (form: object) =>
  post<Page<AgencyJobItem>>('/todos/v1/selectAgencyPageList', form)
/** To-dos of the same content are one entry here, with a line for each receiver. */
export const getWorkOrder = (form: object) => post<Page<AgencyJobMerge>>('/todos/v1/agencyJobMergeList', form)
export const workorderSave = (todo: object) => put('/todos/v1/agencyJobMergeBatchUpd', todo)
export const getWorkorderReciever = (conditions: object) =>
  post<{ reciever: string }[]>('/todos/v1/findRecieverByCondition', conditions)
export const toWordOrder = (note: object) => put('/todos/v1/flashNoteEdit', note)
export const updAgencyStatus = (change: object) => put('/todos/v1/updAgencyStatus', change)
export const uncomingRemind = (reminder: { jobId: Id; desc: string }) => post('/todos/v1/remind', reminder)
export const deleteWorkOrder = (jobId: Id) => del(path('/todos/v1/remove', jobId))
export const removeUncomingItem = deleteWorkOrder
export const agencyGroupByStatus = (form: object) => post<JobCounts>('/todos/v1/agencyGroupByStatus', form)
export const getJobGroupByType = (form: object) =>
  post<{ type: number; total: number }[]>('/todos/v1/jobGroupByType', form)

// Key items

export const addImport = (form: EmphasisForm) => post('/marked/key/v1/add', form)
export const getImportList = (query: object) => get<Page<KeyItem>>('/marked/key/v1/list', query)
export const getkeyinfo = (id: Id) => get<KeyItem>(path('/marked/key/v1/getkeyinfo', id))
export const groupByStatus = () => get<{ status: number; total: number }[]>('/marked/key/v1/groupByStatus')
export const updateStatus = (change: { id: Id; status: number }) => put('/marked/key/v1/updateStatus', change)
export const importIstop = (change: { id: Id; operation: number }) => put('/marked/key/v1/istop', change)
export const editKeyPriority = (change: { id: Id; priority: number }) =>
  put('/marked/key/v1/modifypriority', change)
export const removeImportItem = (id: Id) => del(path('/marked/key/v1/remove', id))
export const delKeyPoint = removeImportItem

// Periodic tasks

export const getPeriodictaskList = (query: object) => get<Page<PeriodicTask>>('/periodictask/list', query)
export const getPeriodictaskInfo = (id: Id) => get<PeriodicTask>(path('/periodictask', id))
export const addOrEditPeriodictask = (task: object, method: 'POST' | 'PUT' = 'POST') =>
  request({ url: '/periodictask', method, data: task })
export const deletaPeriodictask = (id: Id) => del(path('/periodictask', id))
export const getRemindedUserList = (query: object) =>
  get<Page<RemindedUser>>('/periodictask/remindeduser/list', query)
export const remindedUserDel = (id: Id) => del(path('/periodictask/remindeduser', id))
