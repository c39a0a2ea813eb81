import type { GroupNotice, StoredMessage, TopMsgRecord } from './records/chat'
import type { Id, Page } from './records/common'
import { del, get, path, post, postForm, request } from './request'

/** The chat service stores the conversations. The company server has a history of their messages. */

export const getGroupId = () => post<string>('/im/group/getGroupId')
export const addGroupUser = (group: { groupId: string; userCodes: string[] }) => post('/im/group', group)
export const delGroupUser = (group: { groupId: string; userCodes: string[] }) =>
  post('/im/group/remove', group)
export const dissolveGroup = (groupId: string) => post(path('/imSync/dissolveGroup', groupId))
export const delGroup = (groupId: string) => del(path('/im/group', groupId))

/** Publishes a notice. The group shows the latest one. */
export const addNotice = (notice: { groupId: string; groupNotice: string }) => post('/im/notice', notice)
export const delNotice = (id: Id) => del(path('/im/notice', id))
export const getNoticeList = (query: object) => get<Page<GroupNotice>>('/im/notice/list', query)

export const getChatHistory = (query: object) => get<Page<StoredMessage>>('/im/record/v1/list', query)
/** Number of the history page that contains a message. Pages have 20 messages, newest first. */
export const getHistoryNumber = (query: { id: Id; pageSize: number }) =>
  get<number>('/im/record/v1/queryPageNum', query)

/** Pins a message for all members of a group. */
export const addTopMsg = (pin: { topType: 1; content: string; imId: string; userCodes: string[] }) =>
  post('/im/topMsg/addMsg', pin)
/** Pinned messages that the user has not confirmed, and those that the user has pinned. */
export const getTopMsgList = (conversation: { topType: 1; imId: string }) =>
  postForm<TopMsgRecord[]>('/im/topMsg/queryUnReadImTopMsg', conversation)
export const getChatMsgTop = (page: { pageSize: number; pageNum: number; imId: string }) =>
  post<Page<TopMsgRecord>>('/im/topMsg/queryImTopMsgPage', page)
export const topMsgDel = (id: Id) => del(path('/im/topMsg', id))
export const topMsgConfirm = (id: Id) => post(path('/imTopMsgRead/confirmReadTopMsg', id))

/** Reports a chat event, such as a sent message. Errors aren't shown, since callers try again later. */
export const imMsgCallback = (copy: unknown) =>
  request({ url: '/imCallback/v1/syncIMInfo', data: copy, method: 'POST', quiet: true })
export const appToast = (notice: object) => post('/jPush/sendToAliasList', notice)
