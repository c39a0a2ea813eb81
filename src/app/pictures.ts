import { pictures } from './pictureTable'
import { ossUrl } from './settings'

const { top, ...groups } = pictures(path => `${ossUrl}/${path}`)

/** The addresses of the app's fixed pictures, by group and key. */
export const imgConf = {
  ...top,
  defAvatar:
    (import.meta.env.VITE_DEFAULT_AVATAR as string | undefined) ?? `${ossUrl}/oss/icon/avatar_21.png`,
  ...groups,
}
