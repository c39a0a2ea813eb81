import type { CloudFile, CloudTransferRecord } from './records/cloud'
import type { Id } from './records/common'
import { get, path, post, put, request } from './request'

export const getOssFileList = (query: object) => get<unknown, CloudFile>('/system/list/list', query)
export const addCloudList = (folder: object) => post<CloudFile>('/system/list/addDir', folder)
/** Returns the `pkid` of a conversation's folder, or an empty text if it has none. */
export const getIsHaveList = (query: { cooperateType: 1 | 2; userCode: string }) =>
  get<Id | ''>('/system/list/queryCooperateList', query)
export const uploadFileCloud = (file: object, { quiet = false } = {}) =>
  request<CloudFile>({ url: '/system/list/addFile', method: 'POST', data: file, quiet })
export const addCloudFile = (file: object) =>
  request<CloudFile>({ url: '/system/list', method: 'POST', dataType: 'form', data: file })
export const editCloudFile = (file: object) => put('/system/list', file)
export const resetFileName = (file: { pkid: Id; fileShowName: string }) =>
  post('/system/list/renameFile', file)
export const moveFile = (file: { pkid: Id; listType: number; parentPkid: Id }) =>
  post('/system/list/moveFile', file)
/** Copies a file into a conversation's folder. */
export const copyFile = (query: object) =>
  request<CloudFile>({ url: '/system/list/copyFile', data: query, writes: true })
/** Moves files to the recycle bin. `editCloudFile` with `status` 1 restores a file. */
export const setFileRecycle = (ids: Id | Id[]) => post(path('/system/list/recover', ids))

/** Tells the server that the user opens a file. */
export const lookFile = (pkid: Id) => request({ url: path('/system/list/lookFile', pkid), quiet: true })
/** 0: the user can open the file. -1 and 5: no permission. null: no such file. */
export const isAuth = (query: { pkid: Id }) => get<number | null>('/oss/auth/getAuth', query)
/** Returns a one-time address of a web page with the file. */
export const onlineEditFile = (query: { fileType: string; fileid: Id; fileAuth: 0 | 1 }) =>
  get<string>('/system/list/editFile', query)

export const getCloudList = (query?: object) => get<unknown, CloudTransferRecord>('/oss/transfer/list', query)
export const cloudUploadSum = () => getCloudList()
export const uploadFileUrl = (file: object) =>
  request({ url: '/storage/v1/uploadAvatar', method: 'POST', dataType: 'form', data: file })
