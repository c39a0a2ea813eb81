import type { Id, Page } from './records/common'
import type {
  EmailAccount,
  EmailContacts,
  EmailInfo,
  EmailPlatform,
  EmailRow,
  SavedMail,
} from './records/mail'
import { del, get, path, post, put, request } from './request'

export const getEmailType = () => get<EmailPlatform[]>('/email/emailPlatform/typeList')
export const getEmailAccountList = () =>
  get<Pick<EmailAccount, 'id' | 'emailAddress'>[]>('/email/emailUser/userCombo')
export const getUserEmailAccountList = (query: object) =>
  get<Page<EmailAccount>>('/email/emailUser/list', query)
/** Accounts from which the user can send mails. */
export const getUserEmailList = (query: { id: Id }) => get<EmailAccount[]>('/email/emailUser/userList', query)
export const getEmailAccountInfo = (accountId: Id) => get<EmailAccount>(path('/email/emailUser', accountId))
export const addEmailAccount = (account: object, method: 'POST' | 'PUT' = 'POST') =>
  request({ url: '/email/emailUser', method, data: account })
export const deleteEmailAccount = (accountId: Id) => del(path('/email/emailUser', accountId))
export const getEmailContacts = () => get<EmailContacts>('/email/emailUser/liaisonCombo')

export const getInboxList = (query: object) => get<Page<EmailRow>>('/email/emailBox/list', query)
export const getEmailInfo = (mailId: Id) => get<EmailInfo>(path('/email/emailBox', mailId))
/** Sends a mail or saves it as a draft. */
export const sendEmail = (mail: object) => post<SavedMail>('/email/emailBox', mail)
/** Marks a mail as read, or enables or disables an account. */
export const emailStatusChange = (change: { id: Id; readed: 1 } | { id: Id; status: 0 | 1 }) =>
  put('/email/emailBox', change)
export const deleteEmailBox = (ids: Id | Id[]) => del(path('/email/emailBox', ids))
export const delEmail = deleteEmailBox
export const getEmailCount = () => get<number>('/email/emailBox/getUserEmailCount')
