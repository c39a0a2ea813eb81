import { http } from './request'

export * from './chat'
export * from './dictionaries'
export * from './people'
export * from './service'
export * from './session'
export * from './work'

/** The callback style of the older pages. New code takes `get` and `post` of `./request`. */
export const { get, post } = http
