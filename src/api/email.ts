import type { Id, Page } from './records/common'
import type { Mail, MailAccount, MailContacts } from './records/mail'
import { del, get, path, post, put, request } from './request'

export const getEmailType = () => get<{ emailType: string }[]>('/email/emailPlatform/typeList')
export const getEmailAccountList = () =>
  get<Pick<MailAccount, 'id' | 'emailAddress'>[]>('/email/emailUser/userCombo')
export const getUserEmailAccountList = (query: object) =>
  get<Page<MailAccount>>('/email/emailUser/list', query)
/** The accounts that this user can send from. */
export const getUserEmailList = (query: { id: Id }) => get<MailAccount[]>('/email/emailUser/userList', query)
export const getEmailAccountInfo = (accountId: Id) => get<MailAccount>(path('/email/emailUser', accountId))
export const addEmailAccount = (account: object, method: 'POST' | 'PUT' = 'POST') =>
  request({ url: '/email/emailUser', method, data: account })
export const deleteEmailAccount = (accountId: Id) => del(path('/email/emailUser', accountId))
export const getEmailContacts = () => get<MailContacts>('/email/emailUser/liaisonCombo')

export const getInboxList = (query: object) => get<Page<Mail>>('/email/emailBox/list', query)
export const getEmailInfo = (mailId: Id) => get<Mail>(path('/email/emailBox', mailId))
/** Sends a mail or keeps it as a draft. */
export const sendEmail = (mail: object) => post('/email/emailBox', mail)
export const emailStatusChange = (change: { id: Id } & Partial<Mail>) => put('/email/emailBox', change)
export const deleteEmailBox = (ids: Id | Id[]) => del(path('/email/emailBox', ids))
export const delEmail = deleteEmailBox
export const getEmailCount = () => get<number>('/email/emailBox/getUserEmailCount')
