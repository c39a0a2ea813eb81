import { version } from '../../package.json'

/** Address of the company server: a build setting or, by default, the page's own origin. */
const server: string = (import.meta.env.VITE_SERVER ?? globalThis.location?.origin ?? '').replace(/\/$/, '')

export const serverConfig = {
  apiBaseUrl: `${server}/api`,
  webViewUrl: server,
  apiBackUrl: `${server}/oss/icon/app`,
}

const developmentServer: string = import.meta.env.VITE_DEVELOPMENT_SERVER ?? 'http://127.0.0.1:5180'

/** The API addresses that developers can choose from. */
export const serverChoice = [`${developmentServer}/api`, serverConfig.apiBaseUrl]

/** Server for the pictures that come with the app. */
export const ossUrl: string = import.meta.env.VITE_PICTURES ?? server

const [tiles, ...source] = ((import.meta.env.VITE_MAP_TILES as string | undefined) ?? '').split(' ')
/** Address of the map's tiles (GCJ-02) and their copyright notice. Without tiles, the map shows a grid. */
export const mapTiles = { address: tiles, source: source.join(' ') }

export const patentSearchUrl: string =
  import.meta.env.VITE_PATENT_SEARCH ?? 'https://patentscope.wipo.int/search/zh/search.jsf'

/** Address in the QR code of a user. */
export const shareUrl = (userId: string) =>
  `https://${server && new URL(server).hostname}:7233?companyCode='tavo'${userId}`

/** In ms, for requests, uploads and downloads. */
export const networkTimeout = 60_000

const hotlines =
  (import.meta.env.VITE_HOTLINES as string | undefined) ?? '400-820-5180 客服中心,021-60705180 违规举报受理'
/** Phone numbers for reporting abuse, each with the name of its contact. */
export const reportHotlines = hotlines.split(',').map(line => {
  const [number, ...contact] = line.trim().split(' ')
  return { number, contact: contact.join(' ') }
})

const [latitude, longitude] = (
  (import.meta.env.VITE_VISIT_PLACE as string | undefined) ?? '31.2354 121.5016'
).split(' ')
/** Initial position of the map if no place has been chosen for a visit. */
export const visitPlace = { latitude: Number(latitude), longitude: Number(longitude) }

export const appVersion = version

const { VITE_GUEST_NAME: username, VITE_GUEST_PASSWORD: password } = import.meta.env
/** Account for visitors who open a shared article without a session. Undefined unless the build sets it. */
export const guestAccount = username && { code: '', uuid: '', loginType: 0, username, password }
