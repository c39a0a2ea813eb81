import { isAndroid, onPhone } from './system'

/** Android phones offer it. A browser does while a test identity is set. */
export const offersWeChatSignIn = isAndroid || (!onPhone && !!import.meta.env.VITE_WECHAT_TEST_IDENTITY)
