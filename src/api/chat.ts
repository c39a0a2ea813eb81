import type { GroupNotice, KeptMessage, TopMsgRecord } from './records/chat'
import type { Id, Page } from './records/common'
import { del, get, path, post, postForm, request } from './request'

/** The chat service holds the conversations; the company server keeps a record of them. */

export const getGroupId = () => post<string>('/im/group/getGroupId')
export const addGroupUser = (group: { groupId: string; userCodes: string[] }) => post('/im/group', group)
export const delGroupUser = (group: { groupId: string; userCodes: string[] }) =>
  post('/im/group/remove', group)
export const dissolveGroup = (groupId: string) => post(path('/imSync/dissolveGroup', groupId))
export const delGroup = (groupId: string) => del(path('/im/group', groupId))

/** The group shows the notice at once. An empty text removes the present one. */
export const addNotice = (notice: { groupId: string; groupNotice: string }) => post('/im/notice', notice)
export const delNotice = (id: Id) => del(path('/im/notice', id))
export const getNoticeList = (query: object) => get<Page<GroupNotice>>('/im/notice/list', query)

export const getChatHistory = (query: object) => get<Page<KeptMessage>>('/im/record/v1/list', query)
/** How many pages of 20 reach back to this message. */
export const getHistoryNumber = (query: { id: Id; pageSize: number }) =>
  get<number>('/im/record/v1/queryPageNum', query)

/** Pins a message for everyone in the conversation. */
export const addTopMsg = (pin: { topType: 1; content: string; imId: string; userCodes: string[] }) =>
  post('/im/topMsg/addMsg', pin)
/** The pinned messages that the user has not confirmed. */
export const getTopMsgList = (conversation: { topType: 1; imId: string }) =>
  postForm<TopMsgRecord[]>('/im/topMsg/queryUnReadImTopMsg', conversation)
export const getChatMsgTop = (page: { pageSize: number; pageNum: number; imId: string }) =>
  post<Page<TopMsgRecord>>('/im/topMsg/queryImTopMsgPage', page)
export const topMsgDel = (id: Id) => del(path('/im/topMsg', id))
export const topMsgConfirm = (id: Id) => post(path('/imTopMsgRead/confirmReadTopMsg', id))

/** The user hears nothing of a failure: their message was sent, and its copy will be. */
export const imMsgCallback = (copy: unknown) =>
  request({ url: '/imCallback/v1/syncIMInfo', data: copy, method: 'POST', quiet: true })
export const appToast = (notice: object) => post('/jPush/sendToAliasList', notice)
