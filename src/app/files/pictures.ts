import { pictures } from './pictureTable'
import { ossUrl } from '@/platform/settings'

const { top, ...groups } = pictures(path => `${ossUrl}/${path}`)

/** Addresses of the pictures that come with the app, by group and key. */
export const imgConf = {
  ...top,
  defAvatar: `${ossUrl}/oss/icon/avatar_21.png`,
  ...groups,
}
