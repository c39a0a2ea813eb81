import { argv, env } from 'node:process'

/**
 * Sends samples of all business notices through the server on this machine: `npm run notices -- linxm chenyn` sends
 * them to linxm, from chenyn. The receiver can be a group. The sender is optional. A third argument selects one kind.
 */
const [to, from, kind] = argv.slice(2)
const address = `http://127.0.0.1:${env.PORT ?? 5180}/api/development/notices`
const response = await fetch(address, { method: 'POST', body: JSON.stringify({ to, from, kind }) })
const { code, msg, data } = (await response.json()) as { code: number; msg: string; data: number }
console.log(code === 1000 ? `${data} sent` : msg)
process.exitCode = code === 1000 ? 0 : 1
