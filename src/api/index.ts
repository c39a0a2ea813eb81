import { http } from './request'

export * from './ai'
export * from './approvals'
export * from './attendance'
export * from './chat'
export * from './cloud'
export * from './comments'
export * from './dictionaries'
export * from './email'
export * from './keyItems'
export * from './knowledge'
export * from './people'
export * from './periodicTasks'
export * from './projects'
export { getReportDetailsApi as getReportInfo } from './report'
export * from './service'
export * from './session'
export * from './targets'
export * from './todos'

/** The callback style of the older pages. New code takes `get` and `post` of `./request`. */
export const { get, post } = http
