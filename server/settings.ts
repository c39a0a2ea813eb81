import type { HttpBindings } from '@hono/node-server'
import type { Context } from 'hono'

const { env } = process
// A line without a value sets nothing. An empty TZ was universal time, under a name that no phone knows.
for (const name in env) if (!env[name]) delete env[name]

/** The password of the sample people, which the README names. */
export const samplePassword = 'morvanta'

/** The origins of the phone shells. */
export const shells = ['https://localhost', 'capacitor://localhost']

export const settings = {
  host: env.HOST ?? '127.0.0.1',
  port: Number(env.PORT ?? 5180),
  /** The folder of the database and the uploaded files. */
  data: env.DATA ?? 'data',
  password: env.SAMPLE_PASSWORD ?? samplePassword,
  /** The address under which phones and other machines reach the server, if it is not this one. */
  publicUrl: env.PUBLIC_URL,
  /** The newest package of the app for phones: its version, its https address and what is new in it. */
  newestApp: {
    version: env.APP_VERSION ?? '',
    fileUrl: env.APP_URL ?? '',
    content: env.APP_NOTES ?? '',
  },
  /** The code of the company whose people see the service market. */
  serviceMarket: env.SERVICE_MARKET,
  /** The code of the company whose people are the customer service of the app. */
  customerService: env.CUSTOMER_SERVICE ?? 'MV',
  /** Takes a recording as the form's `file` and answers its words as `{ "text": … }`. */
  speechService: env.SPEECH_SERVICE,
  /** Where a model answers, in the common form of chat completions; its key and its name. */
  modelService: env.MODEL_SERVICE,
  modelKey: env.MODEL_KEY,
  modelName: env.MODEL_NAME,
  /** Servers that help phones of different networks to find each other, and those that carry their calls. */
  stun: env.STUN?.split(' ') ?? [],
  turn: env.TURN?.split(' ') ?? [],
  /** Known to the TURN servers too: they take the passwords that it signs. */
  turnSecret: env.TURN_SECRET ?? '',
  /** Every captcha and SMS code then has this value, for tests. */
  fixedCode: env.FIXED_CODE,
  /** The company's key at the Amap web service, which names streets and places. */
  mapKey: env.AMAP_KEY,
  /** The app's id and secret at WeChat; without them nobody signs in with WeChat. */
  weChatApp: env.WECHAT_APP,
  weChatSecret: env.WECHAT_SECRET,
  /** Stands for a WeChat account, for tests. */
  weChatTestIdentity: env.WECHAT_TEST_IDENTITY,
}

export type Settings = typeof settings

/** The server's address for the one who sent the request. Only a setting tells of a proxy in front. */
export const serverAddress = ({ publicUrl }: Settings, request: { url: string }) =>
  new URL(publicUrl ?? request.url).origin

/** The first half of an IPv6 address: each line has all those that begin so, and could try under each. */
const lineOf = (address: string) =>
  address.includes('.') ? address : address.replace('::', ':0:0:0:0:').split(':').slice(0, 4).join(':')

/** The address of the phone's line: with a proxy in front, as that one saw it. */
export function phoneAddress(c: Context, { publicUrl }: Settings) {
  if (publicUrl) return lineOf(c.req.header('X-Forwarded-For')?.split(',').at(-1)?.trim() ?? '')
  const { incoming } = (c.env ?? {}) as Partial<HttpBindings>
  return lineOf(incoming?.socket.remoteAddress ?? '')
}

export const isLoopback = ({ host }: Settings) => ['127.0.0.1', 'localhost', '::1'].includes(host)

/** Why the server must not start like this. */
export function mistakeIn(settings: Settings) {
  // Behind a proxy it listens on this machine alone, and anybody reaches it.
  if (isLoopback(settings) && !settings.publicUrl) return
  if (settings.password === samplePassword)
    return 'Set SAMPLE_PASSWORD before anybody reaches the server from beyond this machine'
  if (settings.fixedCode || settings.weChatTestIdentity)
    return 'FIXED_CODE and WECHAT_TEST_IDENTITY are for this machine only'
}
