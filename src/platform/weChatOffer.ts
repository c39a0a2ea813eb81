import { isAndroid, onPhone } from './system'

/** Whether the sign-in page offers WeChat: on Android, and in browsers with a test identity. */
export const offersWeChatSignIn = isAndroid || (!onPhone && !!import.meta.env.VITE_WECHAT_TEST_IDENTITY)
