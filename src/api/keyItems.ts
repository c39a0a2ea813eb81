import type { Id, Page } from './records/common'
import type { EmphasisForm, KeyItem } from './records/keyItems'
import { del, get, path, post, put } from './request'

/** Code of the label "聊天" in the dictionary "keynote_type", for key items without another label. */
export const defaultLabel = '690563541417340928'

export const addImport = (form: EmphasisForm) => post('/marked/key/v1/add', form)
export const getImportList = (query: object) => get<Page<KeyItem>>('/marked/key/v1/list', query)
export const getkeyinfo = (id: Id) => get<KeyItem>(path('/marked/key/v1/getkeyinfo', id))
export const groupByStatus = () => get<{ status: number; total: number }[]>('/marked/key/v1/groupByStatus')
export const updateStatus = (change: { id: Id; status: number }) => put('/marked/key/v1/updateStatus', change)
/** Pins a key item to the top (`operation` 1) or unpins it (2). */
export const importIstop = (change: { id: Id; operation: 1 | 2 }) => put('/marked/key/v1/istop', change)
export const editKeyPriority = (change: { id: Id; priority: number }) =>
  put('/marked/key/v1/modifypriority', change)
export const removeImportItem = (id: Id) => del(path('/marked/key/v1/remove', id))
export const delKeyPoint = removeImportItem
