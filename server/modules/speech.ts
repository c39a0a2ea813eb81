import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { Hono } from 'hono'
import { z } from 'zod'
import { body, ok } from '../http/responses'
import { storedPath } from '../http/fields'
import type { RouteEnv, Services } from '../services'
import { transcribe } from '../speech'
import { receiveFile, takesFile } from '../http/uploads'

const voice = z.object({ fileUrl: storedPath })

export const routes = (services: Services) =>
  new Hono<RouteEnv>()
    /** Voice input. */
    .post('/office/meeting/recordingToText', takesFile, async c => {
      const { path } = await receiveFile(c, services)
      try {
        return ok(c, await transcribe(path, services))
      } finally {
        await rm(join(services.filesFolder, basename(path)), { force: true })
      }
    })
    /** Voice messages of the chat. */
    .post('/cozeAgents/voiceToText', async c => {
      const { fileUrl } = await body(c, voice)
      return ok(c, JSON.stringify({ data: { text: await transcribe(fileUrl, services) } }))
    })
