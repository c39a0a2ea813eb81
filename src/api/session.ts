import { guestAccount } from '@/platform/settings'
import type { DictionaryEntry } from './records/dictionaries'
import type { CodeImage, CompanyChoice, SessionRecord, SmsCode, WeChatSignIn } from './records/session'
import { get, path, post, request } from './request'

/** Returns the session token. */
export const login = (form: object) => post<string>('/login', form)

/** Signs in with the guest account, for shared pages. Returns nothing if the app was built without one. */
export const defaultLogin = async (account: object | undefined = guestAccount) =>
  account && post<string>('/loginDebug', account)

export const getCodeImg = () => get<CodeImage>('/captchaImage')
export const sendCode = (query: { phoneNumber: string }) => get<SmsCode>('/getSmsCode', query)
export const sendCodeNew = (query: { phoneNumber: string }) => get<SmsCode>('/getSmsCodeNew', query)
export const resetPwd = (form: object) => post('/resetPwd', form)

export const fistWXBindPhone = (account: { appOpenId: string; accessToken: string }) =>
  post<WeChatSignIn>('/weixin/appWxinLogin', account)
export const firstAppBindPhone = (form: { appOpenid: string; phone: string; uuid: string; code: string }) =>
  post<WeChatSignIn>('/weixin/appBindPhone', form)
export const wxLoginChangeCompany = (company: { clientId: string }) => post<string>('/autoBindLogin', company)

/** The companies to choose from when signing in. Empty if there is only one. */
export const chckHasMultipleCompany = (phoneNumber: string) =>
  get<CompanyChoice[]>(path('/selectMoreCompany', phoneNumber))
/** Returns the token of the new session. */
export const changeSwitchCompany = (company: { companyId: string }) => post<string>('/switchCompany', company)

/** Signs out. Needs no token, so that phones that were offline can send it later. */
export const endSession = (id: string) =>
  request({ url: path('/session', id), method: 'DELETE', quiet: true, keepalive: true })

export const getCompany = () => get<CompanyChoice[]>('/system/register/companyList')
export const register = (form: object) => post('/system/register/register', form)
export const getRegisterCode = (query: object) => get<SmsCode>('/system/register/getSmsCode', query)
export const registerCompany = (form: object) => post('/system/user/register', form)
/** Asks the server's operator to add a company. */
export const requestCompany = (form: object) => post('/system/company/request', form)
/** Returns 1 if the name is taken. */
export const checkCompanyName = (company: { companyName: string }) =>
  post<number>('/admin/company/v1/checkCompanyCode', company)
export const getLoginCompanyTypeList = (query: { dictType: string; pageSize?: number; pageNum?: number }) =>
  get<unknown, DictionaryEntry>('/system/dict/data/list', query)

/** Unless `quiet` is set, retried like a change: without an answer, the session that has just begun would end. */
export const getInfo = (cid?: string, { quiet = false } = {}) =>
  request<SessionRecord>({ url: '/getInfo', data: { cid }, quiet, writes: !quiet })
export const getPrivacyPolicy = () => get<string>('/fm/v1/privacyPolicy')
