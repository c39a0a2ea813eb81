import { pictures } from './pictureTable'
import { ossUrl } from '@/platform/settings'

const { top, ...groups } = pictures(path => `${ossUrl}/${path}`)

/** The addresses of the app's fixed pictures, by group and key. */
export const imgConf = {
  ...top,
  defAvatar: `${ossUrl}/oss/icon/avatar_21.png`,
  ...groups,
}
