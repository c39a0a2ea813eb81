import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { afterAll, expect, it } from 'vitest'
import { wait } from '../src/app/timing'
import { idempotencyHeader } from './http/idempotency'
import { openServices } from './services'
import { settings } from './settings'

/** For a longer run: `PHONES=50 KILLS=20 npx vitest run server/crashes.test.ts`. */
const { PHONES = 10, KILLS = 2 } = process.env

const dataFolder = mkdtempSync(join(tmpdir(), 'kills-'))
let server: ChildProcess | undefined
afterAll(() => {
  server?.kill('SIGKILL')
  rmSync(dataFolder, { recursive: true })
})

async function start() {
  const env = { ...process.env, DATA: dataFolder, PORT: '0' }
  const command = ['--import', 'tsx', 'server/main.ts']
  server = spawn(process.execPath, command, { env, stdio: ['ignore', 'pipe', 'inherit'] })
  const [address] = await once(createInterface(server.stdout!), 'line')
  return address as string
}

it(
  'saves each form once, and notifies once, while the server is killed again and again',
  { timeout: 900_000 },
  async () => {
    const { db, people, sessions } = openServices({ settings: { ...settings, dataFolder } })
    const [lin, chen] = ['linxm', 'chenyn'].map(name => people.byUserName(name).userId)
    const token = sessions.start(lin)
    let address = await start()
    let isOver = false
    const saved: [code: number, title: string][] = []

    /** Retries with the same idempotency key until there is a response, as phones do. */
    async function save(title: string) {
      const body = JSON.stringify({ type: 2, title, isRepetition: 1, hasLimit: 2, principal: chen })
      const headers = { Authorization: token, [idempotencyHeader]: title }
      for (;;)
        try {
          const answer = await fetch(`${address}/api/workOrder/insertByAddBo`, {
            method: 'POST',
            headers,
            body,
          })
          saved.push([((await answer.json()) as { code: number }).code, title])
          return
        } catch {
          await wait(50)
        }
    }
    const phones = Array.from({ length: Number(PHONES) }, async (_, phone) => {
      for (let count = 0; !isOver; count++) await save(`round ${phone}-${count}`)
    })

    for (let kill = 0; kill < Number(KILLS); kill++) {
      const enough = saved.length + 2 * phones.length
      await expect.poll(() => saved.length, { timeout: 60_000 }).toBeGreaterThan(enough)
      server!.kill('SIGKILL')
      address = await start()
    }
    isOver = true
    await Promise.all(phones)

    const titles = (sql: string) => (db.prepare(sql).all() as { title: string }[]).map(({ title }) => title)
    const stored = `select data ->> 'title' as title from records where kind = 'work-order' and title like 'round %'`
    const told = `select payload ->> 'data' ->> 'detailVo' ->> 'title' as title from chat_message where title like 'round %'`
    const expected = saved.map(([, title]) => title).sort()
    expect(saved.filter(([code]) => code !== 1000)).toEqual([])
    expect(titles(stored).sort()).toEqual(expected)
    await expect.poll(() => titles(told).sort(), { timeout: 60_000 }).toEqual(expected)
  },
)
