import type { HttpBindings } from '@hono/node-server'
import type { Context } from 'hono'

const { env } = process
// Variables without a value count as not set. With an empty TZ, the server runs in UTC but calls it "Etc/Unknown",
// which phones don't know.
for (const name in env) if (!env[name]) delete env[name]

/** The password of the sample people, which the README names. */
export const samplePassword = 'morvanta'

/** Origins of the app on phones. */
export const appOrigins = ['https://localhost', 'capacitor://localhost']

export const settings = {
  host: env.HOST ?? '127.0.0.1',
  port: Number(env.PORT ?? 5180),
  /** The folder of the database and the uploaded files. */
  dataFolder: env.DATA ?? 'data',
  password: env.SAMPLE_PASSWORD ?? samplePassword,
  /** The company's time zone, which the server's clock follows. */
  timeZone: env.TZ,
  /** The address under which phones and other machines reach the server, if there is a proxy in front. */
  publicUrl: env.PUBLIC_URL,
  /** The latest version of the phone app: its number, its https address and its release notes. */
  newestApp: {
    version: env.APP_VERSION ?? '',
    fileUrl: env.APP_URL ?? '',
    content: env.APP_NOTES ?? '',
  },
  /** Code of the company whose people see the service market. */
  serviceMarketCompany: env.SERVICE_MARKET,
  /** Code of the company whose people are the app's customer service. */
  customerServiceCompany: env.CUSTOMER_SERVICE ?? 'MV',
  /** URL that accepts a recording as the form field `file` and responds with its text: `{ "text": … }`. */
  speechServiceUrl: env.SPEECH_SERVICE,
  /** URL of a language model with the usual API for chat completions, its key and its name. */
  modelServiceUrl: env.MODEL_SERVICE,
  modelKey: env.MODEL_KEY,
  modelName: env.MODEL_NAME,
  /** STUN and TURN servers, for calls between phones in different networks. */
  stun: env.STUN?.split(' ') ?? [],
  turn: env.TURN?.split(' ') ?? [],
  /** Secret shared with the TURN servers, which signs their passwords. */
  turnSecret: env.TURN_SECRET ?? '',
  /** User name of the account that guests share. */
  guestName: env.GUEST_NAME,
  /** For tests: the value of all captchas and SMS codes. */
  fixedCode: env.FIXED_CODE,
  /** The company's key for the Amap web service, which names streets and places. */
  mapKey: env.AMAP_KEY,
  /** The app's id and secret at WeChat. Without them there is no sign-in with WeChat. */
  weChatAppId: env.WECHAT_APP,
  weChatSecret: env.WECHAT_SECRET,
  /** For tests: a code that signs in without asking WeChat. */
  weChatTestIdentity: env.WECHAT_TEST_IDENTITY,
}

export type Settings = typeof settings

/** The address under which the client reaches the server. Behind a proxy only the setting knows it. */
export const serverAddress = ({ publicUrl }: Settings, request: { url: string }) =>
  new URL(publicUrl ?? request.url).origin

/** Returns the first half of an IPv6 address, since a client could use another second half for each attempt. */
const toNetwork = (address: string) =>
  address.includes('.') ? address : address.replace('::', ':0:0:0:0:').split(':').slice(0, 4).join(':')

/** Returns the client's IP address. Behind a proxy, the one that the proxy reports. */
export function clientAddress(c: Context, { publicUrl }: Settings) {
  if (publicUrl) return toNetwork(c.req.header('X-Forwarded-For')?.split(',').at(-1)?.trim() ?? '')
  const { incoming } = (c.env ?? {}) as Partial<HttpBindings>
  return toNetwork(incoming?.socket.remoteAddress ?? '')
}

export const isLoopback = ({ host }: Settings) => ['127.0.0.1', 'localhost', '::1'].includes(host)

/**
 * With an unknown time zone, such as "Asia/Beijing", the server's clock shows UTC, and has no name for it. Nor has it
 * one for files and rules such as "UTC0", which are valid.
 */
const isUnknownTimeZone = (timeZone: string) =>
  !new Date().getTimezoneOffset() &&
  !Intl.DateTimeFormat().resolvedOptions().timeZone &&
  !/^:?\/|\d/.test(timeZone)

/** Returns the reason why the server must not start, if there is one. */
export function configurationError(settings: Settings) {
  if (settings.timeZone && isUnknownTimeZone(settings.timeZone))
    return `TZ is not a time zone: ${settings.timeZone}. Set it to one such as Asia/Shanghai`
  // Behind a proxy everybody can reach the server, although it listens on this machine only.
  if (isLoopback(settings) && !settings.publicUrl) return
  if (settings.password === samplePassword)
    return 'Set SAMPLE_PASSWORD before anybody reaches the server from beyond this machine'
  if (settings.fixedCode || settings.weChatTestIdentity)
    return 'FIXED_CODE and WECHAT_TEST_IDENTITY are for this machine only'
}
