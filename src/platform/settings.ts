import { version } from '../../package.json'

/** Where the company server is: the page's own origin in the browser, a build setting on phones. */
const server: string = import.meta.env.VITE_SERVER ?? globalThis.location?.origin ?? ''

export const serverConfig = {
  apiBaseUrl: `${server}/api`,
  webViewUrl: server,
  apiBackUrl: `${server}/oss/icon/app`,
}

const developmentServer: string = import.meta.env.VITE_DEVELOPMENT_SERVER ?? 'http://127.0.0.1:5180'

/** The two API addresses that the developers' page of servers switches between. */
export const serverChoice = [`${developmentServer}/api`, serverConfig.apiBaseUrl]

/** The store of the app's pictures. */
export const ossUrl: string = import.meta.env.VITE_PICTURES ?? server

const [tiles, ...source] = ((import.meta.env.VITE_MAP_TILES as string | undefined) ?? '').split(' ')
/** The pictures of the map, drawn in GCJ-02, and whose they are. Without them it is a plain grid. */
export const mapTiles = { address: tiles, source: source.join(' ') }

/** Where people look for patents, a site outside the app. */
export const patentSearchUrl: string =
  import.meta.env.VITE_PATENT_SEARCH ?? 'https://patentscope.wipo.int/search/zh/search.jsf'

/** The text of the QR code that people show others to be found by. */
export const shareUrl = (userId: string) =>
  `https://${server && new URL(server).hostname}:7233?companyCode='tavo'${userId}`

/** Milliseconds without an answer after which a request, an upload or a download fails. */
export const networkTimeout = 60_000

const hotlines =
  (import.meta.env.VITE_HOTLINES as string | undefined) ?? '400-820-5180 客服中心,021-60705180 违规举报受理'
/** Where people report what others do in the app: each number with who answers it. */
export const reportHotlines = hotlines.split(',').map(line => {
  const [number, ...contact] = line.trim().split(' ')
  return { number, contact: contact.join(' ') }
})

const [latitude, longitude] = (
  (import.meta.env.VITE_VISIT_PLACE as string | undefined) ?? '31.2354 121.5016'
).split(' ')
/** Where the map opens for a visit to a customer whose place is not known. */
export const visitPlace = { latitude: Number(latitude), longitude: Number(longitude) }

/** The version of the built app. */
export const appVersion = version

const { VITE_GUEST_NAME: username, VITE_GUEST_PASSWORD: password } = import.meta.env
/** The account of people who open a shared page without a session. None unless the build sets it. */
export const guestAccount = username && { code: '', uuid: '', loginType: 0, username, password }
