import { argv, env } from 'node:process'

/**
 * Sends a sample of every business notice into a conversation, through the server that runs on this machine:
 * `npm run notices -- linxm chenyn` to a person or a group, in the name of a person or, without one, of the
 * company. A third word names a single kind.
 */
const [to, from, kind] = argv.slice(2)
const address = `http://127.0.0.1:${env.PORT ?? 5180}/api/development/notices`
const response = await fetch(address, { method: 'POST', body: JSON.stringify({ to, from, kind }) })
const { code, msg, data } = (await response.json()) as { code: number; msg: string; data: number }
console.log(code === 1000 ? `${data} sent` : msg)
process.exitCode = code === 1000 ? 0 : 1
