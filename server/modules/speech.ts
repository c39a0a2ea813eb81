import { openAsBlob } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { Hono } from 'hono'
import { z } from 'zod'
import { body, ok, Refused } from '../answers'
import { storedPath } from '../fields'
import type { CompanyEnv, Services } from '../services'
import { receiveFile, takesFile } from '../uploads'

/** The words of a recording among the uploaded files, from the speech service of the settings. */
async function wordsOf(path: string, { files, settings }: Pick<Services, 'files' | 'settings'>) {
  const { speechService } = settings
  if (!speechService) throw new Refused('公司尚未开通语音识别')
  try {
    const form = new FormData()
    form.append('file', await openAsBlob(join(files, basename(path))), basename(path))
    const answer = await fetch(speechService, {
      method: 'POST',
      body: form,
      signal: AbortSignal.timeout(30_000),
    })
    const { text } = (await answer.json()) as { text?: unknown }
    if (answer.ok && typeof text === 'string') return text
  } catch (error) {
    console.error('The speech service failed', error)
  }
  throw new Refused('语音识别失败')
}

const voice = z.object({ fileUrl: storedPath })

export const routes = (services: Services) =>
  new Hono<CompanyEnv>()
    /** Voice input: the recording is not kept. */
    .post('/office/meeting/recordingToText', takesFile, async c => {
      const { path } = await receiveFile(c, services)
      try {
        return ok(c, await wordsOf(path, services))
      } finally {
        await rm(join(services.files, basename(path)), { force: true })
      }
    })
    /** A voice message of the chat, by its address. */
    .post('/cozeAgents/voiceToText', async c => {
      const { fileUrl } = await body(c, voice)
      return ok(c, JSON.stringify({ data: { text: await wordsOf(fileUrl, services) } }))
    })
