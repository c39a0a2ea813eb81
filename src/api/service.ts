import type { Page } from './records/common'
import type { AppVersion, MiniProgram, ServiceProvider } from './records/service'
import { get, post } from './request'

/** No data when the installed version is the newest. */
export const getAppVerson = (query: { os: string; version: string }) =>
  get<AppVersion | null>('/app/version/v1/checkUpdateVersion', query)

/** An answer means that the text may be published. */
export const sensitiveWordCheck = (text: { checkText: string; checkType: '标题' | '内容' | '评论内容' }) =>
  post('/sensitive/workds/check', text)

export const getAppId = () => get<Page<MiniProgram>>('/mini/appid/pageList?pageNum=1&pageSize=10')
export const getMorvaServiceList = (query: object) =>
  get<Page<ServiceProvider>>('/mini/customer/pageList', query)
/** Says which chat the files picked in WeChat are for. */
export const cacheId = (chat: { getToAccount: string; conversationType: string }) =>
  post('/mini/customer/shareTempCache', chat)
