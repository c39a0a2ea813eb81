import type { Page } from './records/common'
import type { AppVersion, MiniProgram, ServiceProvider } from './records/service'
import { get, post } from './request'

/** Returns null as `data` if there is no update. */
export const getAppVerson = (query: { os: string; version: string }) =>
  get<AppVersion | null>('/app/version/v1/checkUpdateVersion', query)

/** Checks a text for forbidden words. Returns nothing if it has some. */
export const sensitiveWordCheck = (text: { checkText: string; checkType: '标题' | '内容' | '评论内容' }) =>
  post('/sensitive/workds/check', text)

export const getAppId = () => get<Page<MiniProgram>>('/mini/appid/pageList?pageNum=1&pageSize=10')
export const getMorvaServiceList = (query: object) =>
  get<Page<ServiceProvider>>('/mini/customer/pageList', query)
/** Tells the server for which chat the user picks files in WeChat. */
export const cacheId = (chat: { getToAccount: string; conversationType: string }) =>
  post('/mini/customer/shareTempCache', chat)
